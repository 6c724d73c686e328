import star from '@tabler/icons/filled/star.svg?raw';
import facebook from '@tabler/icons/outline/brand-facebook.svg?raw';
import google from '@tabler/icons/outline/brand-google.svg?raw';
import instagram from '@tabler/icons/outline/brand-instagram.svg?raw';
import twitter from '@tabler/icons/outline/brand-twitter.svg?raw';
import mail from '@tabler/icons/outline/mail.svg?raw';
import { onTap, show, Template } from '../../ui/binder.ts';
import { registerIcons } from '../../ui/icons.ts';
import { Page } from '../../ui/Page.ts';
import { shareApp } from '../../ui/shell/shareApp.ts';
import html from './ShareAppPage.html?raw';
import './ShareAppPage.css';

registerIcons({
  star,
  mail,
  'brand-facebook': facebook,
  'brand-google': google,
  'brand-instagram': instagram,
  'brand-twitter': twitter,
});

const template = new Template('ShareAppPage', html);

export class ShareAppPage extends Page {
  override readonly header = { title: 'Share with friends', back: null, done: null, menus: true };
  protected readonly view = template.bind(this.owner, {
    share: onTap(shareApp),
    rating: (section) => show(section, this.app.support.canRateApp()),
    rate: onTap(() => this.app.support.rateApp()),
  });
}
