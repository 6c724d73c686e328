import './ionic.ts';
import type { Owner } from './owner.ts';

/** Turns an element of a template into the widget that a page works with. What it starts, it gives to `owner`. */
export type Widget<T> = (element: HTMLElement, owner: Owner) => T;

/** Widgets by the name of their field. */
export type Widgets = Readonly<Record<string, Widget<unknown>>>;

export type Fields<W extends Widgets> = { readonly [K in keyof W]: ReturnType<W[K]> };

/** The element itself, for fields that are no more than that. */
export const plain: Widget<HTMLElement> = (element) => element;

/** Shows or hides an element; hidden, it takes no room. */
export const show = (element: Element, isShown: boolean) => element.classList.toggle('removed', !isShown);

/** Says something, or takes no room. */
export function showNote(element: Element, note: string): void {
  element.textContent = note;
  show(element, note !== '');
}

/** The element with this text in it. */
export const text =
  (value: string | null): Widget<HTMLElement> =>
  (element) => {
    element.textContent = value;
    return element;
  };

/** An `<ion-icon>` that shows this one. */
export const icon =
  (name: string): Widget<HTMLElement> =>
  (element) => {
    element.setAttribute('icon', name);
    return element;
  };

/** The element itself, for something to tap; hidden where that is not offered. */
export const onTap =
  (act: (tap: MouseEvent) => void, isOffered = true): Widget<HTMLElement> =>
  (element) => {
    element.addEventListener('click', act);
    show(element, isOffered);
    return element;
  };

/** The element itself, of the type that its tag has: `tag('ion-button')`, and what a tap on it does. */
export function tag<K extends keyof HTMLElementTagNameMap>(
  name: K,
  act: () => void = () => {},
): Widget<HTMLElementTagNameMap[K]> {
  return (element) => {
    if (element.localName !== name) throw new Error(`is a <${element.localName}>, not a <${name}>`);
    element.addEventListener('click', act);
    return element as HTMLElementTagNameMap[K];
  };
}

type RowTemplate = Pick<Template, 'bind'>;

/**
 * A component's static template. Fields are found by their `data-field`. Rows of lists lie in `<template>`
 * elements of the same file, so that a page is read in one place.
 */
export class Template {
  readonly #component: string;
  readonly #file: string;
  readonly #content: DocumentFragment;
  readonly #root: HTMLElement;

  /** `html` is the text of a template file, never anything that holds data. */
  constructor(component: string, html: string) {
    const template = document.createElement('template');
    template.innerHTML = html;
    this.#component = component;
    this.#file = `${component}.html`;
    this.#content = template.content;
    const roots = [...this.#content.children].filter((child) => child.localName !== 'template');
    if (roots.length !== 1) throw new Error(`${this.#file} must have one root element, not ${roots.length}.`);
    this.#root = roots[0] as HTMLElement;
  }

  /** The element `name` inside one of this file's `<template>` elements, as the template of a row. */
  row(name: string): RowTemplate {
    for (const template of this.#content.querySelectorAll('template')) {
      const root = template.content.querySelector<HTMLElement>(`[data-field="${name}"]`);
      if (root !== null) {
        const component = `${this.#component}, row ${name}`;
        return { bind: (owner, widgets) => instance(component, this.#file, root, owner, widgets) };
      }
    }
    throw new Error(`${this.#component}: ${this.#file} has no row "${name}".`);
  }

  /** A new element made from the template, with its widgets by the name of their field. */
  bind<W extends Widgets>(owner: Owner, widgets: W): Fields<W> & { readonly element: HTMLElement } {
    return instance(this.#component, this.#file, this.#root, owner, widgets);
  }
}

function instance<W extends Widgets>(
  component: string,
  file: string,
  root: HTMLElement,
  owner: Owner,
  widgets: W,
): Fields<W> & { readonly element: HTMLElement } {
  const element = document.importNode(root, true);
  // A picture says nothing that isn't written beside it, unless it has a name.
  for (const icon of element.querySelectorAll('ion-icon:not([aria-label])')) icon.ariaHidden = 'true';
  const elements = [element, ...element.querySelectorAll<HTMLElement>('[data-field]')];
  const bound = Object.entries(widgets).map(([name, widget]) => {
    const [field, second] = elements.filter(({ dataset }) => dataset.field === name);
    try {
      if (field === undefined) throw new Error('is missing');
      if (second !== undefined) throw new Error('is there twice');
      if (field.localName.includes('-') && customElements.get(field.localName) === undefined) {
        throw new Error(`needs <${field.localName}>, which is not defined`);
      }
      return [name, widget(field, owner)];
    } catch (cause) {
      const reason = cause instanceof Error ? cause.message : String(cause);
      throw new Error(`${component}: field "${name}" of ${file} ${reason}.`, { cause });
    }
  });
  return { ...(Object.fromEntries(bound) as Fields<W>), element };
}
