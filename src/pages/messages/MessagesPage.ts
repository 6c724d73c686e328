import { Driver, isBlank, Manager, MessagePost } from '../../records/index.ts';
import type { SelectedContact } from '../../services/selections.ts';
import { relativeText } from '../../time/durations.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, Template, tag, text, type Widgets } from '../../ui/binder.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { askServer, noWait } from '../../ui/forms/askServer.ts';
import { Page } from '../../ui/Page.ts';
import { scrollBottom, showFooter } from '../../ui/shell/PageShell.ts';
import { alert } from '../../ui/shell/popups.ts';
import './MessagesPage.css';
import html from './MessagesPage.html?raw';

const template = new Template('MessagesPage', html);
const rowTemplate = template.row('messageListItem');
const replyTemplate = template.row('messageReplyForm');

const nameOf = (contact: SelectedContact['contact']) =>
  contact instanceof Manager ? contact.name : contact?.contactName;

/** What the driver and one other person have written to each other, the latest at the bottom. */
export class MessagesPage extends Page {
  protected readonly view = template.bind(this.owner, {
    messages: renderedList((post: MessagePost) => rowTemplate.bind(this.owner, this.#row(post)).element),
  });
  readonly #reply = replyTemplate.bind(this.owner, {
    message: tag('ion-input'),
    sendButton: onTap(() => this.#send()),
  });
  readonly #contact = this.app.selectedContact.contact;
  override readonly header = { title: nameOf(this.#contact) ?? '', back: 'Back', done: null };
  readonly #contactUuid = this.app.selectedContact.uuid;
  /** Latest first. */
  #posts: readonly MessagePost[] = [];

  constructor(app: AppServices) {
    super(app);
    const isToContact = (post: MessagePost) => post.recipientUuid === this.#contactUuid;
    for (const change of ['PendingMessagePost', 'SentMessagePost'] as const)
      this.hear(change, ({ post }) => isToContact(post) && this.#showPosts());
    this.hear('DeletePendingMessagePost', ({ post, isSent }) => {
      if (!isToContact(post)) return;
      if (!isSent && !this.#reply.message.value) this.#reply.message.value = post.message;
      this.#showPosts();
    });
    this.hear('NewMessagePosts', ({ posts }) => {
      if (posts.some((post) => isToContact(post) || post.assetUuid === this.#contactUuid)) this.#load();
    });

    const { message } = this.#reply;
    message.addEventListener('keydown', ({ key, isComposing }) => {
      if (key === 'Enter' && !isComposing) this.#send();
    });
  }

  override shown(): void {
    const { messages, tasks } = this.app;
    this.owner.own(showFooter('footer', this.#reply.element));
    // The keyboard must not cover the message that is being answered.
    this.owner.listen(window, 'resize', () => {
      if (this.#reply.element.contains(document.activeElement)) scrollBottom();
    });
    // Their ages grow.
    const ageing = { name: 'MessagesPage', needsExecuted: () => true, execute: () => this.#refresh() };
    tasks.addTask(ageing);
    this.owner.own(() => tasks.removeTask(ageing));
    messages.fetchMessages();
    this.#load();
  }

  #showPosts(): void {
    this.#posts = this.app.daos.MessagePost.findByAssetUuidOrRecipientUuid(this.#contactUuid);
    this.#refresh();
    scrollBottom();
  }

  #refresh(): void {
    this.view.messages.items = this.#posts.toReversed();
  }

  /** What is on the screen has been read. */
  async #load(): Promise<void> {
    this.#showPosts();
    this.app.messages.forgetUnread(this.#contactUuid);
    const timeViewed = this.app.clock.now();
    const read = this.#posts
      .filter((post) => post.assetUuid === this.#contactUuid && post.timeViewed === null)
      .map((post) => Object.assign(post.copy(), { timeViewed }));
    if (read.length === 0) return;
    try {
      await askServer(this.app, this.owner, noWait, 'markAsRead', [read], () => this.#keepRead(read));
    } catch (error) {
      console.error('The server does not know which messages were read.', error);
    }
  }

  #keepRead(posts: readonly MessagePost[]): void {
    for (const post of posts) {
      try {
        this.app.daos.MessagePost.merge(post);
      } catch (error) {
        console.error('Failed to mark message post as read.', error);
      }
    }
  }

  #row(post: MessagePost): Widgets {
    const now = this.app.clock.now();
    // The server's clock may be ahead of the phone's.
    const age = relativeText(Math.min(post.time ?? 0, now), now);
    return {
      messageListItem: (row) => row.classList.toggle('your_message', post.assetUuid !== this.#contactUuid),
      message: text(post.message),
      time: text(post.pending ? 'Pending' : age),
    };
  }

  /** Each account keeps the driver under a name of its own; a manager hears of the one in theirs. */
  #sender(): Driver | null {
    const { account, cache } = this.app;
    const contact = this.#contact;
    if (!(contact instanceof Manager)) return contact && cache.findByUuid(Driver, account.driverUuid());
    return cache.list(Driver).find(({ accountId }) => accountId === contact.accountId) ?? null;
  }

  #send(): void {
    const { clock, messages } = this.app;
    const { message } = this.#reply;
    // The second of two taps finds the box empty.
    if (isBlank(`${message.value ?? ''}`)) return;
    const sender = this.#sender();
    if (!sender) {
      const text = 'We were unable to send your message at this time, please try again later.';
      alert(this.owner, 'Failed to send!', text);
      return;
    }
    const post = new MessagePost({
      assetUuid: sender.uuid,
      recipientUuid: this.#contactUuid,
      senderDisplayName: sender.name,
      message: `${message.value ?? ''}`,
      time: clock.now(),
    });
    message.value = '';
    messages.postMessage(post);
  }
}
