import { expect, test, vi } from 'vitest';
import { AppEvents } from './events.ts';

test('observers hear an event in the order of subscription, those added or ended meanwhile from the next one on', () => {
  const events = new AppEvents();
  const heard: string[] = [];
  events.on('DoneButtonClicked', () => {
    heard.push('first');
    events.on('DoneButtonClicked', () => heard.push('late'));
    endSecond();
  });
  const endSecond = events.on('DoneButtonClicked', () => heard.push('second'));
  events.on('NextButtonClicked', () => heard.push('other'));

  events.fire('DoneButtonClicked');
  expect(heard).toEqual(['first', 'second']);
  events.fire('DoneButtonClicked');
  expect(heard).toEqual(['first', 'second', 'first', 'late']);
});

test('a failing observer does not keep the event from the others', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const events = new AppEvents();
  const titles: string[] = [];
  events.on('SetHeaderTitle', () => {
    throw new Error('no header');
  });
  events.on('SetHeaderTitle', ({ title }) => titles.push(title));
  events.fire('SetHeaderTitle', { title: 'Loads' });
  expect(titles).toEqual(['Loads']);
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
