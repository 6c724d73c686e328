import { Template } from '../../ui/binder.ts';
import { Page } from '../../ui/Page.ts';
import html from './LicensePage.html?raw';
import './legal.css';

const template = new Template('LicensePage', html);

export class LicensePage extends Page {
  override readonly header = { title: 'KOVRELIN', done: null };
  protected readonly view = template.bind(this.owner, {});
}
