import { isBlank } from './texts.ts';

/** What a field's value must satisfy, and what the driver reads when it doesn't. */
export interface Constraint {
  readonly message: string;
  accepts(value: unknown): boolean;
}

export interface ConstraintTrait {
  readonly constraint: Constraint;
}

const constraint = (message: string, accepts: Constraint['accepts']): ConstraintTrait => ({
  constraint: { message, accepts },
});
/** A test of present values only: whether a value may be absent is said by `notNull` or `notBlank`. */
const ofPresent = <Value>(message: string, accepts: (value: Value) => boolean) =>
  constraint(message, (value) => value === null || accepts(value as Value));

export const notNull = (message = 'may not be null') => constraint(message, (value) => value !== null);
export const notBlank = (message = 'may not be empty') =>
  constraint(message, (value) => !isBlank(value as string | null));
export const minLength = (length: number, message: string) =>
  ofPresent<string>(message, (text) => text.length >= length);
export const min = (least: number, message = `must be greater than or equal to ${least}`) =>
  ofPresent<number>(message, (value) => value >= least);
/** The expression has to match the whole text. */
export const pattern = (expression: RegExp, message: string) =>
  ofPresent<string>(message, (text) => expression.exec(text)?.[0] === text);
export const isTrue = (message: string) => ofPresent<boolean>(message, (value) => value);

const atom = "[\\w!#$%&'*+/=?^`{|}~-]+";
const atoms = `${atom}(\\.${atom})*`;
const emailForm = new RegExp(`^(${atoms}@(${atoms}|\\[\\d{1,3}(\\.\\d{1,3}){3}\\]))?$`);
export const email = (message = 'not a well-formed email address') =>
  ofPresent<string>(message, (text) => emailForm.test(text));
