import { test } from 'vitest';
import { readEverywhere, stories } from './headStories.ts';

test.each(stories)(
  'the head of a day signed in the morning is true everywhere: %s',
  (_name, heads, happens) => readEverywhere(heads, happens, true),
);
