import { testRuns } from './testRuns.ts';

testRuns(0);
