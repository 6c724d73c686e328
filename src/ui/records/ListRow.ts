import '../ionic.ts';
import './logRows.css';
import { defineCustomElement as defineOption } from '@ionic/core/components/ion-item-option.js';
import { defineCustomElement as defineOptions } from '@ionic/core/components/ion-item-options.js';
import { defineCustomElement as defineSliding } from '@ionic/core/components/ion-item-sliding.js';
import { statusBadge } from '../../graph/statusBadge.ts';
import type { DutyStatus } from '../../records/DutyStatus.ts';
import type { Widget } from '../binder.ts';
import { Badge } from '../frame/Badge.ts';
import { iconNamed } from '../icons.ts';
import { RowList } from './RowList.ts';

for (const define of [defineOption, defineOptions, defineSliding]) define();

/** What a row of a list shows, and what the driver can do with it. */
export interface Row {
  readonly icon?: string;
  readonly status?: DutyStatus | null;
  /** What it is. */
  readonly title: string | null;
  readonly description?: string | null;
  /** What is known of it, at the right. */
  readonly figure?: string | null;
  readonly note?: string | null;
  /** What the note means to the driver. */
  readonly tone?: 'late' | 'soon' | 'good' | null;
  /** How many messages wait there. */
  readonly unread?: number;
  /** Explains why the record doesn't suit the duty status of its time. */
  readonly warn?: (() => void) | null;
  /** What a tap opens. Without it, a tap shows what a swipe would: not everybody thinks of swiping. */
  readonly open?: (() => void) | null;
  /** What a swipe offers, by the word on its button; `null` is not offered now. */
  readonly actions?: Readonly<Record<string, (() => void) | null>>;
}

const red = ['Delete', 'Reject'];

class ListRow {
  readonly element: HTMLElement;

  constructor(public row: Row) {
    const { actions, icon, open, status, tone, unread, warn } = row;
    const texts = document.createElement('div');
    texts.className = 'log-texts';
    texts.append(this.#column('title', 'description'), this.#column('figure', 'note'));
    const content = document.createElement('div');
    content.className = 'log-row';
    if (status) content.append(statusBadge(status));
    if (warn) content.append(this.#warning());
    content.append(texts);

    const item = document.createElement('ion-item');
    item.button = true;
    item.detail = !!open;
    if (tone) item.dataset.tone = tone;
    if (icon) item.append(iconNamed(icon, 'start'));
    item.append(content);
    if (unread) {
      const badge = new Badge('newMessages');
      badge.show(unread);
      item.append(badge.element);
    }
    item.addEventListener('click', () => this.row.open?.());
    this.element = actions ? this.#withActions(item, actions) : item;
  }

  #column(first: 'title' | 'figure', second: 'description' | 'note'): HTMLElement {
    const column = document.createElement('div');
    for (const [tag, field] of [
      ['strong', first],
      ['span', second],
    ] as const) {
      const text = document.createElement(tag);
      text.dataset.field = field;
      text.textContent = this.row[field] ?? '';
      column.append(text);
    }
    return column;
  }

  #warning(): HTMLElement {
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'status-warning';
    button.ariaLabel = 'Wrong duty status';
    button.append(iconNamed('warning'));
    button.addEventListener('click', (tap) => {
      tap.stopPropagation();
      this.row.warn?.();
    });
    return button;
  }

  #withActions(item: HTMLElement, actions: NonNullable<Row['actions']>): HTMLElement {
    const sliding = document.createElement('ion-item-sliding');
    const options = document.createElement('ion-item-options');
    for (const [name, act] of Object.entries(actions)) {
      if (act === null) continue;
      const option = document.createElement('ion-item-option');
      option.textContent = name;
      if (red.includes(name)) option.color = 'danger';
      option.addEventListener('click', () => {
        sliding.close();
        this.row.actions?.[name]?.();
      });
      options.append(option);
    }
    item.addEventListener('click', () => {
      if (!this.row.open) sliding.open('end');
    });
    sliding.append(item, options);
    return sliding;
  }
}

export const rowList: Widget<RowList<Row>> = (element, owner) => new RowList(element, owner, ListRow, 20);
