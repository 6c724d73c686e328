import { expect, test } from 'vitest';
import { Random } from '../platform/testing/Random.ts';
import { minuteMs } from '../time/zones.ts';
import { messagesInRange } from './messages.ts';
import { chosenRuleSet } from './ruleSets.ts';
import { storedSettings } from './testing/logDays.ts';
import { slowJudge } from './testing/slowJudge.ts';
import { someLife } from './testing/someLife.ts';
import { validate } from './validate.ts';

const spans = (minutes: Iterable<number>, day: number) => {
  const found: [number, number][] = [];
  for (const minute of [...minutes].sort((a, b) => a - b)) {
    const last = found.at(-1);
    if (last?.[1] === minute - day) last[1]++;
    else found.push([minute - day, minute - day + 1]);
  }
  return found.map(([from, to]) => `${from}-${to}`).join(' ');
};

test.each(['USA 2014', 'USA 2012', 'Alaska 2012', 'Canada 2007'] as const)(
  'the engine and the slow judge agree on a thousand lives under %s',
  (country) => {
    for (let seed = 1; seed <= 1000; seed++) {
      const { life, rules, settings, events, zone, statusAtDayStart, now } = someLife(
        country,
        new Random(seed),
      );
      const { day, nextDay } = life;
      const ruleSet = chosenRuleSet(storedSettings(settings));
      if (!ruleSet) throw new Error('No rule set');
      const result = validate(ruleSet, day * minuteMs, zone, events, statusAtDayStart, now);

      const engine: Record<string, Set<number>> = {};
      const opinion = slowJudge(life, rules);
      const texts = [...opinion.violations.keys()].sort((a, b) => b.length - a.length);
      for (const one of messagesInRange(result.messages, day * minuteMs, nextDay * minuteMs - 1)) {
        if (one.violation_type === 'Rule') continue;
        const text = texts.find((start) => one.message?.startsWith(start)) ?? one.message ?? '';
        engine[text] ??= new Set();
        const from = Math.floor((one.violation_start_time as number) / minuteMs);
        const to = Math.floor(((one.violation_end_time as number) + 1) / minuteMs);
        for (let at = Math.max(from, day); at < Math.min(Math.max(to, from + 1), nextDay); at++)
          engine[text].add(at);
      }
      const restart = (instant: number | null) => instant && Math.ceil(instant / minuteMs);
      const told = {
        violations: Object.fromEntries(
          Object.entries(engine)
            .map(([text, minutes]) => [text, spans(minutes, day)])
            .filter(([, minutes]) => minutes)
            .sort(),
        ),
        dailyRestart: restart(result.summary.dailyRestart),
        lastRestart: restart(result.summary.lastRestart),
      };
      const expected = {
        violations: Object.fromEntries(
          [...opinion.violations].map(([text, minutes]) => [text, spans(minutes, day)]).sort(),
        ),
        dailyRestart: opinion.dailyRestart ?? life.daysBefore[rules.cycleDays - 1],
        lastRestart: opinion.lastRestart,
      };
      expect(told, `${country}, seed ${seed}`).toEqual(expected);
    }
  },
);
