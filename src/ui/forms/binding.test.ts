/*
 * Binds a `Driver` to fake fields and follows a value both ways, from field to record and from
 * record to field. `boundDriver` gives each test a fresh record and a list of the changes told, as
 * name, new value and old value.
 */
import { expect, test } from 'vitest';
import { Driver } from '../../records/index.ts';
import type { Field } from '../fields/Field.ts';
import { bind } from './binding.ts';

/**
 * Setting `value` tells nobody; only `type` calls the listener, as a driver's entry would. It
 * keeps just the last listener.
 */
class FakeField {
  value: unknown = null;
  #listener = () => {};
  onChange(listener: () => void) {
    this.#listener = listener;
  }
  type(value: unknown) {
    this.value = value;
    this.#listener();
  }
}
const fakeField = () => new FakeField() as FakeField & Field<never>;

function boundDriver() {
  const view = { firstName: fakeField(), lastName: fakeField(), name: fakeField() };
  const form = bind(new Driver({ firstName: 'Ann', lastName: 'Lee', phone: null }));
  const changes: unknown[][] = [];
  form.onChange((...change) => changes.push(change));
  return { view, form: form.attach(view, 'firstName', 'lastName'), changes };
}

test('what the driver types is in the record, and what the page sets is in the field', () => {
  const { view, form, changes } = boundDriver();
  view.firstName.type('Anna');
  form.set('lastName', 'Li');
  expect([form.record.firstName, view.lastName.value]).toEqual(['Anna', 'Li']);
  expect(changes).toEqual([
    ['firstName', 'Anna', 'Ann'],
    ['lastName', 'Li', 'Lee'],
  ]);
});

test('a value that is there already is shown again, but is no change', () => {
  const { view, form, changes } = boundDriver();
  // Goes past the listener, so the record still holds "Ann". `set` writes to the field before it
  // compares, which corrects "stale" without telling of a change.
  Object.assign(view.firstName, { value: 'stale' });
  form.set('firstName', 'Ann');
  expect([view.firstName.value, changes]).toEqual(['Ann', []]);
});

test('who sets a property again while he hears of it finds the new value as the old one', () => {
  const { form, changes } = boundDriver();
  // Registered after the listener that fills `changes`, which therefore logs "a" before the nested
  // `set` logs "b". The check for "a" ends the recursion.
  form.onChange((name, value) => value === 'a' && form.set(name, 'b'));
  form.set('firstName', 'a');
  expect(changes).toEqual([
    ['firstName', 'a', 'Ann'],
    ['firstName', 'b', 'a'],
  ]);
});

test('computed properties are shown, follow at the next refresh and cannot be set', () => {
  const { view, form } = boundDriver();
  form.attach(view, 'name');
  form.set('firstName', 'Eve');
  // `set` leaves computed fields alone, so the old name stands until `refresh` reads the getter
  // again.
  expect(view.name.value).toBe('Ann Lee');
  form.refresh();
  expect(view.name.value).toBe('Eve Lee');
  expect(() => form.set('name', 'x')).toThrow('No such property: name');
  expect(() => form.get('nonsense' as 'name')).toThrow('No such property: nonsense');
});

test('a refresh shows and tells what others changed in the record', () => {
  const { view, form, changes } = boundDriver();
  form.record.lastName = 'Day';
  form.refresh();
  expect([view.lastName.value, changes]).toEqual(['Day', [['lastName', 'Day', 'Lee']]]);
});
