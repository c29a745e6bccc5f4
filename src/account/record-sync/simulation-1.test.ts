import { testSimulatedHours } from './testing/simulated-hours';

testSimulatedHours(1, 50);
