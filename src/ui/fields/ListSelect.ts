import { defineCustomElement as defineRadio } from '@ionic/core/components/ion-radio.js';
import { defineCustomElement as defineRadioGroup } from '@ionic/core/components/ion-radio-group.js';
import { RegionTables } from '../../records/regions.ts';
import { toDisplayWords } from '../../records/texts.ts';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { isIPad } from '../shell/PageShell.ts';
import { ChoiceField } from './ChoiceField.ts';
import { choose } from './chooser.ts';

defineRadio();
defineRadioGroup();

interface ListSelectOptions<T> {
  /** What the driver reads. */
  readonly text?: (item: T) => string;
  /** What makes two items the same. */
  readonly key?: (item: T) => unknown;
  /** How "no value" reads where it can be chosen. */
  readonly none?: string;
  /** What is offered until the page sets other `items`. */
  readonly items?: readonly T[];
}

/** A row that holds one of a list of items. What it was given to show is always among the choices. */
export class ListSelect<T> extends ChoiceField<T | null> {
  items: readonly T[];
  readonly #options: ListSelectOptions<T>;
  #given: T | null = null;

  constructor(row: HTMLElement, owner: Owner, options: ListSelectOptions<T> = {}) {
    super(row, owner, null);
    this.#options = options;
    this.items = options.items ?? [];
    this.value = null;
  }

  protected override textOf(value: T | null): string {
    const { text, none } = this.#options;
    if (value === null) return none ?? (text ? '' : 'None');
    return text ? text(value) : toDisplayWords(String(value));
  }

  override get value(): T | null {
    return super.value;
  }
  override set value(value: T | null) {
    this.#given = value;
    super.value = value;
  }

  #keyOf(item: T | null): unknown {
    return item === null ? null : (this.#options.key?.(item) ?? item);
  }

  protected override equal(a: T | null, b: T | null): boolean {
    return this.#keyOf(a) === this.#keyOf(b);
  }

  protected override parse(text: string): NonNullable<T> | null {
    const isMeant = (item: T) => this.textOf(item).toLowerCase() === text.toLowerCase();
    return this.#choices.find(isMeant) ?? null;
  }

  get #choices(): readonly T[] {
    const given = this.#given;
    const isOffered = given === null || this.items.some((item) => this.equal(item, given));
    return isOffered ? this.items : [...this.items, given];
  }

  protected override async open(): Promise<void> {
    const entries = this.#options.none === undefined ? this.#choices : [...this.#choices, null];
    const title = entries.length === 0 ? `No ${this.title}` : this.title;
    const group = document.createElement('ion-radio-group');
    const list = document.createElement('ion-list');
    for (const [index, item] of entries.entries()) {
      const row = document.createElement('ion-item');
      const radio = document.createElement('ion-radio');
      radio.value = index;
      radio.textContent = this.textOf(item);
      row.append(radio);
      list.append(row);
    }
    const present = entries.findIndex((item) => this.equal(item, this.value));
    group.value = present;
    group.append(list);
    // The rows get their height only after the list has come up.
    const growth = new ResizeObserver(() => {
      const row = list.children[present]?.getBoundingClientRect();
      const shown = group.getBoundingClientRect();
      if (row) group.scrollTop += row.top + row.height / 2 - (shown.top + shown.height / 2);
    });
    growth.observe(list);

    const display = isIPad() ? 'bubble' : 'bottom';
    const isDone = await choose(this.owner, this.row, title, group, display);
    growth.disconnect();
    const chosen = isDone ? entries[group.value] : undefined;
    if (chosen !== undefined) this.choose(chosen);
  }
}

export const listSelect =
  <T>(options: ListSelectOptions<T> = {}): Widget<ListSelect<T>> =>
  (row, owner) =>
    new ListSelect(row, owner, options);

const { byName, canadianProvinces, nameForCode, usStates } = RegionTables;
const regionCodes = [...usStates().keys(), ...canadianProvinces().keys()].sort(byName);

/** Holds a region code and shows the region's name. It offers the states and provinces, unless it is given others. */
export const stateSelect = listSelect<string>({ text: nameForCode, items: regionCodes });
