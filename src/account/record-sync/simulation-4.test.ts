import { testSimulatedHours } from './testing/simulated-hours';

testSimulatedHours(151, 200);
