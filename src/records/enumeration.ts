/** A closed set of names that records hold and the server knows by `type`. A constant is its name. */
export interface Enumeration<Name extends string = string> {
  readonly type: string;
  readonly names: readonly Name[];
  /** The constant of that name; any other text is an error. */
  of(name: string): Name;
}

export type ConstantOf<E> = E extends Enumeration<infer Name> ? Name : never;

export function enumeration<const Name extends string>(
  type: string,
  ...names: readonly Name[]
): Enumeration<Name> {
  const known = new Set<string>(names);
  return {
    type,
    names,
    of(name) {
      if (!known.has(name)) throw new Error(`Enum constant undefined: ${name}`);
      return name as Name;
    },
  };
}
