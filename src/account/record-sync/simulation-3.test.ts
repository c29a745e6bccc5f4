import { testSimulatedHours } from './testing/simulated-hours';

testSimulatedHours(101, 150);
