import { testSimulatedHours } from './testing/simulated-hours';

testSimulatedHours(51, 100);
