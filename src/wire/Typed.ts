import type { FieldDefinition } from '../records/record.ts';

/**
 * A value with what it is, for arguments and parameters: from a bare number or the name of a constant, nobody could
 * tell its type on the wire.
 */
export class Typed {
  readonly definition: Pick<FieldDefinition, 'kind' | 'enumeration' | 'of'>;
  readonly value: unknown;

  constructor(definition: Pick<FieldDefinition, 'kind' | 'enumeration' | 'of'>, value: unknown) {
    this.definition = definition;
    this.value = value;
  }
}
