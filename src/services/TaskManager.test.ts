import { expect, test, vi } from 'vitest';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { type RepeatingTask, TaskManager } from './TaskManager.ts';

function started(at: string, ...tasks: Partial<RepeatingTask>[]) {
  const clock = new FakeClock(at);
  const manager = new TaskManager(clock);
  const runs: string[] = [];
  const clockTask = { execute: () => void runs.push(new Date(clock.now()).toISOString().slice(11, 19)) };
  for (const task of [...tasks, clockTask]) {
    manager.addTask({ name: 'clock', needsExecuted: () => true, execute: () => {}, ...task });
  }
  manager.held = false;
  manager.start();
  return { clock, manager, runs };
}

const starts: [name: string, at: string, runs: string[]][] = [
  ['shortly before a full minute', '2024-05-01T12:00:55Z', ['12:00:55', '12:01:00', '12:02:00']],
  ['exactly ten seconds before it', '2024-05-01T12:00:50Z', ['12:00:50', '12:01:00', '12:02:00']],
  ['earlier in the minute', '2024-05-01T12:00:30Z', ['12:00:30', '12:00:30', '12:01:00', '12:02:00']],
];
for (const [name, at, expected] of starts) {
  test(`tasks run at the start and then on full minutes: started ${name}`, () => {
    const { clock, runs } = started(at);
    clock.advance(120_000 - (clock.now() % 60_000));
    expect(runs).toEqual(expected);
  });
}

test('a failing task does not keep the others from running', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const fail = () => {
    throw new Error('broken');
  };
  const { runs } = started(
    '2024-05-01T12:00:55Z',
    { name: 'asked', needsExecuted: fail },
    { name: 'run', execute: fail },
    { name: 'later', execute: async () => fail() },
  );
  await Promise.resolve();
  expect(runs).toHaveLength(1);
  expect(log.mock.calls.map(([text]) => text)).toEqual(
    ['asked', 'run', 'later'].map((name) => `Failed to execute a repeating task [${name}]`),
  );
  log.mockRestore();
});

test('nothing runs any more once a task has signed the driver out, until somebody has signed in', () => {
  const { clock, manager, runs } = started('2024-05-01T12:00:55Z');
  const signOut = {
    name: 'sign out',
    needsExecuted: () => true,
    execute() {
      manager.stop();
      manager.held = true;
    },
  };
  manager.addTask(signOut);
  clock.advance(600_000);
  expect(runs).toEqual(['12:00:55', '12:01:00']);
  manager.start();
  expect(runs).toHaveLength(2);

  manager.removeTask(signOut);
  manager.held = false;
  manager.start();
  manager.start();
  expect(runs).toHaveLength(3);
});
