import type { AppServices } from '../../ui/AppServices.ts';
import { type Fields, plain, showNote, Template, type Widget } from '../../ui/binder.ts';
import { CheckBox, checkBox } from '../../ui/fields/CheckBox.ts';
import type { ChoiceField } from '../../ui/fields/ChoiceField.ts';
import { ListSelect } from '../../ui/fields/ListSelect.ts';
import { NumberTextBox, rateBox } from '../../ui/fields/NumberTextBox.ts';
import type { Owner } from '../../ui/owner.ts';
import { toastError } from '../../ui/shell/toasts.ts';
import html from './SettingList.html?raw';
import { type Setting, type SettingField, type ShownSetting, shownSettings } from './settingTable.ts';

const template = new Template('SettingList', html);

/** Options read as they are stored. One that is no longer offered is only shown. */
class OptionSelect extends ListSelect<string> {
  override get value(): string | null {
    return super.value;
  }
  override set value(value: string | null) {
    // What it is given, the list would offer.
    super.value = null;
    this.show(value);
  }

  protected override textOf(value: string | null): string {
    return value?.replaceAll('_', ' ') ?? super.textOf(null);
  }
}
const optionSelect =
  (none?: string): Widget<OptionSelect> =>
  (row, owner) =>
    new OptionSelect(row, owner, { none });

const widgets = (isSetup: boolean) => {
  const required = optionSelect(isSetup ? 'None selected' : undefined);
  const optional = optionSelect();
  return {
    regulations: required,
    hoursOfServiceOption: required,
    usaRestartOptions: required,
    alaskaRestartOptions: required,
    timeZone: required,
    timeResolution: required,
    units: required,
    employmentType: required,
    revenueType: optional,
    revenueIncludeHour: optional,
    revenueIncludeMile: optional,
    revenueRate: rateBox,
    revenueHourlyRate: rateBox,
    automaticLogging: optional,
    zeroRecap: checkBox,
    location: checkBox,
    googleGeocode: checkBox,
  } satisfies Record<SettingField, Widget<unknown>>;
};

/** A value that nobody has chosen yet can be chosen as it stands. */
function show<T>(field: ChoiceField<T>, value: T, isChosen: boolean): void {
  if (isChosen) field.value = value;
  else field.propose(value);
}

/**
 * The settings by which a driver's log is kept. Each choice is stored at once; the rows then show what is stored, and
 * those that follow from it. The first-time set-up begins without values, whatever is stored.
 */
export class SettingList {
  readonly #app: Pick<AppServices, 'settings' | 'toCome'>;
  readonly #fields: Fields<ReturnType<typeof widgets>>;
  readonly #names: readonly SettingField[];
  /** What was chosen in the set-up; null outside of it. */
  readonly #chosen: Map<SettingField, string | null> | null;
  readonly #note: HTMLElement;
  #shown: ReadonlyMap<SettingField, ShownSetting> = new Map();

  constructor(
    element: HTMLElement,
    owner: Owner,
    app: Pick<AppServices, 'settings' | 'toCome'>,
    isSetup: boolean,
    private readonly changed: () => void = () => {},
  ) {
    this.#app = app;
    this.#chosen = isSetup ? new Map() : null;
    const fields = widgets(isSetup);
    const { note, ...view } = template.bind(owner, { ...fields, note: plain });
    this.#fields = view;
    this.#note = note;
    this.#names = Object.keys(fields) as SettingField[];
    if (!isSetup) view.revenueRate.max = 5;
    for (const name of this.#names) view[name].onChange(() => this.#change(name));
    element.replaceChildren(view.element);
    this.refresh();
  }

  /** Whether everything is chosen that a log needs: the last of it appears after all the others. */
  get isComplete(): boolean {
    return (this.#shown.get('employmentType')?.value ?? null) !== null;
  }

  refresh(): void {
    const { toCome } = this.#app;
    // A value that is not the driver's own would mislead, and a choice would be lost.
    this.#shown = toCome.has('settings')
      ? new Map()
      : shownSettings(this.#chosen !== null, (name, setting) => this.#read(name, setting));
    showNote(this.#note, toCome.noteOn('settings'));
    for (const name of this.#names) {
      const setting = this.#shown.get(name);
      this.#fields[name].hidden = !setting;
      if (setting) this.#show(name, setting);
    }
    const isStandard = this.#shown.get('units')?.value === 'Standard';
    this.#fields.revenueRate.label = isStandard ? 'Rate $/Mi.' : 'Rate $/Km.';
  }

  #read(name: SettingField, { key, byDefault }: Setting): string | null {
    if (this.#chosen) return this.#chosen.get(name) ?? null;
    const { settings } = this.#app;
    const field = this.#fields[name];
    if (field instanceof NumberTextBox) return String(settings.getNumber(key, Number(byDefault)));
    if (field instanceof CheckBox) return String(settings.getBoolean(key, byDefault === 'true'));
    return settings.getSetting(key, byDefault);
  }

  #show(name: SettingField, { key, options = [], value }: ShownSetting): void {
    const field = this.#fields[name];
    const isChosen = this.#chosen !== null || this.#app.settings.getSetting(key) !== null;
    if (field instanceof CheckBox) {
      field.value = value === 'true';
    } else if (field instanceof NumberTextBox) {
      show(field, value === null ? null : Number(value), isChosen);
    } else {
      field.items = options;
      show(field, value, isChosen);
    }
  }

  #change(name: SettingField): void {
    const { value } = this.#fields[name];
    const text = value === null ? null : String(value);
    if (text !== null && !this.#store(name, text)) {
      toastError('Error: data not saved.');
    } else if (this.#chosen) {
      this.#chosen.set(name, text);
      // Other rules have other limits.
      if (name === 'regulations') this.#chosen.delete('hoursOfServiceOption');
    }
    const rows = this.#shown.size;
    this.refresh();
    this.changed();
    if (this.#chosen && this.#shown.size !== rows) this.#showNext();
  }

  /** What the set-up asks next stands last, perhaps below the edge of the screen. */
  #showNext(): void {
    const last = [...this.#shown.keys()].at(-1);
    if (last) this.#fields[last].row.scrollIntoView({ block: 'center' });
  }

  #store(name: SettingField, text: string): boolean {
    const { settings } = this.#app;
    const setting = this.#shown.get(name);
    if (!setting || !settings.setSetting(setting.key, text)) return false;
    // Without positions nothing can be logged by itself.
    return (
      name !== 'location' ||
      settings.setSetting('automatic.logging', text === 'true' ? 'Semi-Auto' : 'Manual')
    );
  }
}
