import '../ionic.ts';
import type { Widget } from '../binder.ts';
import { Field } from '../fields/Field.ts';
import { FocusManager } from '../fields/FocusManager.ts';
import { savingMessage } from '../fields/LoadingMessage.ts';
import { resultField } from '../fields/ResultField.ts';
import { InputField, type TextBox } from '../fields/textBoxes.ts';
import { validationPanel } from '../fields/ValidationPanel.ts';
import { iconNamed } from '../icons.ts';
import type { Owner } from '../owner.ts';
import type { AnyForm } from './binding.ts';

/** Lets a field show what it is there for, and take over what the driver changes. */
export type Attach<F> = (form: AnyForm, field: F, name: string) => void;

/** One part of a form, from top to bottom: how its element comes about, and what the page works with. */
export interface Part<T> {
  place(form: FormLayout): HTMLElement;
  readonly widget: Widget<T>;
  attach?(form: AnyForm, field: T, name: string): void;
}

/**
 * A part whose field shows a property of the record, by default that of the part's own name. The compiler holds the types
 * of both against each other.
 */
interface PropertyPart<F, Name extends string | null> extends Part<F> {
  readonly property: Name;
}

/** Paper for what is no list. */
function card(): HTMLElement {
  const card = document.createElement('div');
  card.className = 'card';
  return card;
}

/** Puts the parts below each other. Neighbouring rows share a list. */
class FormLayout {
  readonly element = document.createElement('div');
  #list: HTMLIonListElement | null = null;

  row(label: string): HTMLElement {
    const row = document.createElement('ion-item');
    if (label !== '') row.setAttribute('label', label);
    this.#list ??= this.list();
    this.#list.append(row);
    return row;
  }

  /** Beside the row above it, which has nothing else around it. */
  button(): HTMLElement {
    const button = document.createElement('ion-button');
    button.fill = 'clear';
    const both = card();
    both.classList.add('with-action');
    this.#list?.replaceWith(both);
    both.append(...(this.#list?.children ?? []), button);
    this.#list = null;
    return button;
  }

  list(): HTMLIonListElement {
    const list = document.createElement('ion-list');
    list.inset = true;
    return this.apart(list);
  }

  apart<E extends HTMLElement>(element: E): E {
    this.#list = null;
    this.element.append(element);
    return element;
  }
}

/** The field shows the record's property of the same name. */
export const byName: Attach<unknown> = (form, field, name) => {
  if (field instanceof Field) form.attach({ [name]: field });
};

/** So does a text box whose text, while it is blank, is stored as none. */
export const orAbsent: Attach<TextBox> = (form, box, name) => {
  const entry = {
    get value() {
      return box.entered;
    },
    set value(text) {
      box.value = text;
    },
    onChange: (listener: () => void) => box.onChange(listener),
  };
  form.attach({ [name]: entry });
};

const showing = <F, Name extends string | null>(part: Part<F>, property: Name): PropertyPart<F, Name> => ({
  ...part,
  property,
  attach: (form, field, name) => byName(form, field, property ?? name),
});

/**
 * A row with a label and a field, which shows the record's property of the row's name, the one that `shows` names, or
 * what else it is told; with `null`, the page itself sees to it.
 */
export function row<F>(label: string, widget: Widget<F>): PropertyPart<F, null>;
export function row<F, Name extends string>(
  label: string,
  widget: Widget<F>,
  shows: Name,
): PropertyPart<F, Name>;
export function row<F>(label: string, widget: Widget<F>, shows: Attach<F> | null): Part<F>;
export function row<F>(label: string, widget: Widget<F>, shows?: string | Attach<F> | null): Part<F> {
  const part = { place: (form: FormLayout) => form.row(label), widget };
  if (typeof shows === 'function') return { ...part, attach: shows };
  return shows === null ? part : showing(part, shows ?? null);
}

/** What the form works out from its entries. */
export const result = () => row('', resultField, null);

export const heading = (text: string): Part<HTMLElement> => ({
  place(form) {
    const title = form.apart(document.createElement('h2'));
    title.className = 'list-heading';
    title.textContent = text;
    return title;
  },
  widget: (element) => element,
});

/** Something with rows enough for a list of its own. */
export const ownList = <F>(widget: Widget<F>): Part<F> => ({
  place: (form) => form.list(),
  widget,
});

/** A picture lies on paper of its own. */
export const picture = <F>(widget: Widget<F>) =>
  showing({ place: (form) => form.apart(card()), widget }, null);

/** A button for the row above it. */
export const action = (text: string): Part<HTMLIonButtonElement> => ({
  place: (form) => form.button(),
  widget(element) {
    element.textContent = text;
    return element as HTMLIonButtonElement;
  },
});

/** A button as wide as the form, which is often what the form is there for. */
export const wideButton = (
  text: string,
  iconName: string | null = null,
  act = () => {},
): Part<HTMLIonButtonElement> => ({
  place: (form) => form.apart(document.createElement('ion-button')),
  widget(element) {
    const button = element as HTMLIonButtonElement;
    button.expand = 'block';
    button.append(...(iconName === null ? [] : [iconNamed(iconName, 'start')]), text);
    button.addEventListener('click', act);
    return button;
  },
});

/** Something else, from edge to edge. */
export const block = <T>(widget: Widget<T>): Part<T> => ({
  place: (form) => form.apart(document.createElement('div')),
  widget,
});
/** What is wrong with the entries, for a form that doesn't say how saving goes. */
export const validation = { validationPanel: block(validationPanel) };
/** Every other form has these below its fields. Only one that goes on below them names them. */
export const messages = { savingMessage: block(savingMessage), ...validation };
/** The parts with the messages that they need. */
type Whole<P> = P extends typeof validation ? P : P & typeof messages;

type Parts = Readonly<Record<string, Part<unknown>>>;
/** The widgets of a form by the names of its parts. */
export type View<P> = { readonly [K in keyof P]: P[K] extends Part<infer T> ? T : never };

/** What a field can show. */
type ValueOf<F> = F extends Field<infer Value> ? Value | null : unknown;
type PropertyOf<P, Own> =
  P extends PropertyPart<unknown, infer Name> ? (Name extends string ? Name : Own) : never;
/** The properties that a record must have to be shown in a form of these parts. */
type Shown<P> = {
  readonly [K in keyof P as PropertyOf<P[K], K>]: P[K] extends Part<infer F> ? ValueOf<F> : never;
};

/** What a page shows of a form: its element, and the widgets by their names. */
type PartsView<P> = View<P> & {
  readonly element: HTMLElement;
  /** Lets each row show what it is there for. */
  readonly show: (form: AnyForm & { readonly record: Shown<P> }) => void;
};

/**
 * A form, each part named once: `root` is the id of the whole, a part's name its `data-field`. Enter leads from box to
 * box in the order of the rows.
 */
export function formOf<P extends Parts>(owner: Owner, root: string, parts: P): PartsView<Whole<P>> {
  const layout = new FormLayout();
  layout.element.id = layout.element.dataset.field = root;
  const all: Parts = 'validationPanel' in parts ? parts : { ...parts, ...messages };
  const made = Object.entries(all).map(([name, part]) => {
    const element = part.place(layout);
    element.dataset.field = name;
    return { name, part, widget: part.widget(element, owner) };
  });
  const widgets = made.map(({ widget }) => widget);
  new FocusManager(layout.element).fields = widgets.filter((widget) => widget instanceof InputField);
  return {
    ...(Object.fromEntries(made.map(({ name, widget }) => [name, widget])) as View<Whole<P>>),
    element: layout.element,
    show(form) {
      for (const { name, part, widget } of made) part.attach?.(form, widget, name);
    },
  };
}
