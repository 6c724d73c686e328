import { testRuns } from './testRuns.ts';

// In a file of their own they take another processor.
testRuns(100);
