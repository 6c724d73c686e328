import type { Field, RecordBase, RecordClass } from '../records/index.ts';

/** A record's stored fields as plain values by name; a missing one counts as null. */
export type Values = Readonly<Record<string, unknown>>;
type Test = (values: Values) => boolean;

/** What a caller binds, and the attribute that says which kind of value it is. */
interface Parameter<Name extends string = string, Attribute extends string = string> {
  readonly name: Name;
  readonly attribute: Attribute;
}

interface Condition<Attribute extends string = string, P extends Parameter = Parameter> {
  /** Only a type: what the test reads. */
  readonly reads?: Attribute;
  /** In order of appearance. */
  readonly parameters: readonly P[];
  readonly bind: (bound: Values) => Test;
}

const nothing: Test = () => false;

function compare(test: (attribute: string, limit: unknown) => Test) {
  return <A extends string, N extends string = A>(
    attribute: A,
    name: N = attribute as string as N,
  ): Condition<A, Parameter<N, A>> => ({
    parameters: [{ name, attribute }],
    // No comparison with null holds, so a parameter that nobody bound finds nothing.
    bind: (bound) =>
      bound[name] === null || bound[name] === undefined ? nothing : test(attribute, bound[name]),
  });
}

function compareNumbers(test: (attribute: string, limit: number) => Test) {
  return compare((attribute, limit) => {
    if (typeof limit === 'number') return test(attribute, limit);
    throw new Error(`Can't compare an instance of number to an instance of ${typeof limit}`);
  });
}

/** The value of an order test; NaN fails them all, as null has to. */
const numberOf = (value: unknown) => (typeof value === 'number' ? value : Number.NaN);

export const is = compare((attribute, wanted) => (values) => values[attribute] === wanted);
export const atLeast = compareNumbers((name, limit) => (values) => numberOf(values[name]) >= limit);
export const atMost = compareNumbers((name, limit) => (values) => numberOf(values[name]) <= limit);
export const above = compareNumbers((name, limit) => (values) => numberOf(values[name]) > limit);
export const below = compareNumbers((name, limit) => (values) => numberOf(values[name]) < limit);

const constant =
  (test: (value: unknown) => boolean) =>
  <A extends string>(attribute: A): Condition<A, never> => ({
    parameters: [],
    bind: () => (values) => test(values[attribute]),
  });
export const isTrue = constant((value) => value === true);
export const isFalse = constant((value) => value === false);
export const isNull = constant((value) => value === null || value === undefined);

/** A condition, or the name of an attribute that equals the parameter of the same name. */
type Clause<Attribute extends string = string> = Attribute | Condition<Attribute>;
type ParametersIn<C> = C extends string ? Parameter<C, C> : C extends Condition<string, infer P> ? P : never;
type AttributesIn<C> = C extends string ? C : C extends Condition<infer A> ? A : never;

const join =
  (decide: (tests: readonly Test[]) => Test) =>
  <const C extends readonly Clause[]>(
    ...clauses: C
  ): Condition<AttributesIn<C[number]>, ParametersIn<C[number]>> => {
    const conditions: readonly Condition[] = clauses.map((clause) =>
      typeof clause === 'string' ? is(clause) : clause,
    );
    return {
      parameters: conditions.flatMap(({ parameters }) => parameters) as ParametersIn<C[number]>[],
      bind: (bound) => decide(conditions.map((condition) => condition.bind(bound))),
    };
  };
// Pair by pair, which engines run faster than a loop over the tests.
const both = (first: Test, second: Test) => (values: Values) => first(values) && second(values);
const any = (first: Test, second: Test) => (values: Values) => first(values) || second(values);
const all = join((tests) => (tests.length > 0 ? tests.reduce(both) : () => true));
export const either = join((tests) => tests.reduce(any));

/** The instant lies in the window, both ends included. */
export const within = <A extends string>(time: A) => all(atMost(time, 'endDate'), atLeast(time, 'startDate'));

/**
 * Begun in the window, ended in it, or still open. What began before the window and ended after it is not found.
 */
export const spanning = <S extends string, E extends string>(start: S, end: E) =>
  either(
    all(atMost(start, 'endDateOne'), atLeast(start, 'startDateOne')),
    all(atMost(end, 'endDateTwo'), atLeast(end, 'startDateTwo')),
    isNull(end),
  );

/** What `spanning` asks for. */
export const bothIn = (start: number, end: number) => ({
  startDateOne: start,
  endDateOne: end,
  startDateTwo: start,
  endDateTwo: end,
});

/** Begun by the end of the window and not ended before its start. */
export const active = <S extends string, E extends string>(start: S, end: E) =>
  either(
    all(atMost(start, 'endDateOne'), isNull(end)),
    all(atMost(start, 'endDateTwo'), atLeast(end, 'startDate')),
  );

interface Order {
  readonly attribute: string;
  readonly descending: boolean;
}

/** One way of reading the store. It judges plain values, wherever they are kept. */
export class NamedQuery<R = object, P extends Parameter = Parameter> {
  readonly recordClass: RecordClass;
  readonly condition: Condition<string, P>;
  readonly order: Order | null;

  constructor(recordClass: RecordClass, condition: Condition<string, P>, order: Order | null = null) {
    this.recordClass = recordClass;
    this.condition = condition;
    this.order = order;
  }

  /** Earliest first; those without the instant come before all others. */
  by(attribute: keyof R & string): NamedQuery<R, P> {
    return new NamedQuery(this.recordClass, this.condition, { attribute, descending: false });
  }
  /** Latest first; those without the instant come last. */
  byLatest(attribute: keyof R & string): NamedQuery<R, P> {
    return new NamedQuery(this.recordClass, this.condition, { attribute, descending: true });
  }

  /** The field with which a parameter is compared: it says of which kind the parameter is. */
  fieldOf(parameter: string): Field {
    const attribute = this.condition.parameters.find(({ name }) => name === parameter)?.attribute;
    const field = this.recordClass.fields.find(({ name }) => name === attribute);
    if (!field) throw new Error(`Unknown query parameter "${parameter}"`);
    return field;
  }

  /** The test of stored values for one run. */
  filter(bound: Values): Test {
    for (const name of Object.keys(bound)) this.fieldOf(name);
    return this.condition.bind(bound);
  }

  /** Puts the result in the query's order. */
  sort(records: R[]): R[] {
    if (!this.order) return records;
    const { attribute, descending } = this.order;
    const instant = (record: R) => (record as Values)[attribute] as number | null;
    const sign = descending ? -1 : 1;
    return records.sort((a, b) => {
      const [first, second] = [
        instant(a) ?? Number.NEGATIVE_INFINITY,
        instant(b) ?? Number.NEGATIVE_INFINITY,
      ];
      return first === second ? 0 : first < second ? -sign : sign;
    });
  }
}

/** The query for the records of a type, its kinds included, that meet all clauses. */
export function from<R extends RecordBase, const C extends readonly Clause<keyof R & string>[]>(
  recordClass: RecordClass<R>,
  ...clauses: C
): NamedQuery<R, ParametersIn<C[number]>> {
  return new NamedQuery(recordClass, all(...clauses) as Condition<string, ParametersIn<C[number]>>);
}
