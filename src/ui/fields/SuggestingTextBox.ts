import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import './SuggestingTextBox.css';
import { TextBox } from './textBoxes.ts';

interface Suggestion {
  readonly text: string;
}

const typingPause = 200;

/** A text box that suggests how what is typed may go on. Any other text will do as well. */
export class SuggestingTextBox<S extends Suggestion = Suggestion> extends TextBox {
  readonly #suggest: (text: string) => readonly S[] | Promise<readonly S[]>;
  readonly #owner: Owner;
  readonly #list = document.createElement('ul');
  #suggestions: readonly S[] = [];
  #marked = -1;
  /** The request whose answer still counts; null while the driver types. */
  #request: object | null = {};

  /** Without `suggest` it is a plain text box. */
  constructor(
    row: HTMLElement,
    owner: Owner,
    suggest: ((text: string) => readonly S[] | Promise<readonly S[]>) | null,
  ) {
    super(row);
    this.#owner = owner;
    this.#suggest = suggest ?? (() => []);
    if (suggest === null) return;
    this.input.autocomplete = 'off';
    this.#list.className = 'suggestions';
    this.#list.id = `suggestions-${this.name}`;
    this.#list.role = 'listbox';
    // The box keeps the focus, and the phone its keyboard, while a suggestion is tapped.
    this.#list.addEventListener('mousedown', (event) => event.preventDefault());
    const suggestSoon = owner.debounce(typingPause, () => {
      // Unless one was picked meanwhile.
      if (this.#request === null) this.suggestFor(this.text.trim());
    });
    this.input.addEventListener('ionInput', () => {
      this.#request = null;
      suggestSoon();
    });
    row.addEventListener('keydown', (event) => this.#onKey(event));
    row.addEventListener('focusout', () => this.#offer([]));
    owner.own(() => this.#list.remove());
    this.#describe({
      role: 'combobox',
      'aria-autocomplete': 'list',
      'aria-controls': this.#list.id,
      'aria-expanded': 'false',
    });
  }

  /** What follows once the text of a suggestion stands in the box. `isLatest` tells whether it still does. */
  protected onPick(_suggestion: S, _isLatest: () => boolean): void {}

  protected override show(value: string | null): void {
    this.#request = {};
    this.#offer([]);
    super.show(value);
  }

  protected async suggestFor(text: string): Promise<void> {
    const request = {};
    this.#request = request;
    let suggestions: readonly S[] = [];
    try {
      suggestions = await this.#suggest(text);
    } catch (error) {
      console.warn('Nothing can be suggested.', error);
    }
    if (this.#request === request && this.row.contains(document.activeElement)) this.#offer(suggestions);
  }

  #pick(suggestion: S): void {
    const request = {};
    this.#request = request;
    this.#offer([]);
    this.input.value = suggestion.text;
    this.announceChange();
    this.onPick(suggestion, () => this.#request === request && !this.#owner.gone);
  }

  #onKey(event: KeyboardEvent): void {
    if (this.#suggestions.length === 0 || event.isComposing) return;
    const marked = this.#suggestions[this.#marked];
    if (event.key === 'ArrowDown') this.#mark(this.#marked + 1);
    else if (event.key === 'ArrowUp') this.#mark(this.#marked - 1);
    else if (event.key === 'Escape') this.#offer([]);
    else {
      // The form hears Enter too, and moves on.
      if (event.key === 'Enter' && marked) this.#pick(marked);
      return;
    }
    event.preventDefault();
  }

  #offer(suggestions: readonly S[]): void {
    if (suggestions.length === 0 && this.#suggestions.length === 0) return;
    this.#suggestions = suggestions;
    this.#list.replaceChildren(
      ...suggestions.map((suggestion, index) => {
        const option = document.createElement('li');
        option.id = `${this.#list.id}-${index}`;
        option.role = 'option';
        option.textContent = suggestion.text;
        option.addEventListener('click', () => this.#pick(suggestion));
        return option;
      }),
    );
    this.#mark(-1);
    if (suggestions.length === 0) this.#list.remove();
    else this.#place();
    this.#describe({ 'aria-expanded': String(suggestions.length > 0) });
  }

  /** Right below the row, over whatever follows there. A list of rows would cut off what lies inside it. */
  #place(): void {
    const { style } = this.#list;
    style.margin = '0';
    (this.row.closest('ion-list') ?? this.row).after(this.#list);
    const row = this.row.getBoundingClientRect();
    const list = this.#list.getBoundingClientRect();
    style.margin = `${row.bottom - list.top}px 0 0 ${row.left - list.left}px`;
    style.width = `${row.width}px`;
    this.#list.scrollIntoView({ block: 'nearest' });
  }

  #mark(index: number): void {
    const count = this.#suggestions.length;
    this.#marked = index < -1 ? count - 1 : index === count ? -1 : index;
    for (const [place, option] of [...this.#list.children].entries()) {
      option.ariaSelected = String(place === this.#marked);
      if (place === this.#marked) option.scrollIntoView({ block: 'nearest' });
    }
    this.#describe({ 'aria-activedescendant': this.#list.children[this.#marked]?.id ?? '' });
  }

  /** For screen readers, on the element that has the focus. */
  async #describe(attributes: Record<string, string>): Promise<void> {
    const box = await this.input.getInputElement();
    for (const [name, value] of Object.entries(attributes)) box.setAttribute(name, value);
  }
}

/** A text box that shows all its suggestions as soon as it is entered. */
export const suggestingBox =
  (suggest: (text: string) => readonly string[]): Widget<SuggestingTextBox> =>
  (row, owner) =>
    new OpenSuggestingTextBox(row, owner, (text) => suggest(text).map((text) => ({ text })));

class OpenSuggestingTextBox extends SuggestingTextBox {
  constructor(row: HTMLElement, owner: Owner, suggest: (text: string) => readonly Suggestion[]) {
    super(row, owner, suggest);
    for (const type of ['focusin', 'click']) row.addEventListener(type, () => this.suggestFor(''));
  }
}
