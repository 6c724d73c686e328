import './skeleton.ts';
import { SigninPage } from '../../src/pages/signin/SigninPage.ts';
import { settings } from '../../src/platform/settings.ts';
import { AppEvents } from '../../src/services/events.ts';
import { Selected } from '../../src/services/selections.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';
import { errorTypes, ServerError, UserImpl } from '../../src/wire/index.ts';

export type Answer = 'accepted' | keyof typeof errorTypes;

/** Signs in on the page alone, against a server that gives these answers. */
export async function signInAgainst(answers: Answer[]) {
  const calls: string[] = [];
  let log = '';
  const listen = (...texts: unknown[]) => {
    log += texts.join(' ');
  };
  Object.assign(console, { debug: listen, error: listen, info: listen, log: listen, warn: listen });
  const nothing = () => {};
  const app = {
    events: new AppEvents(),
    selected: new Selected(),
    account: { getLocalUser: () => null, setLocalUser: nothing, beginFirstSync: nothing },
    history: { goTo: nothing },
    keys: { getAccount: () => null },
    messages: { isOnline: () => true },
    support: { login: nothing },
    sync: { syncAll: nothing },
    toCome: { begin: nothing },
    tasks: {},
    remote: {
      async ask(name: string) {
        calls.push(name);
        if (name === 'logout') return null;
        const answer = answers.shift() ?? 'accepted';
        if (answer === 'accepted') return new UserImpl({ properties: new Map([['account.id', 'maria']]) });
        const reason = `${settings.signInNamePrefix}maria@example.com has a session.`;
        throw new ServerError(errorTypes[answer], reason);
      },
    },
  };
  const page = new SigninPage(app as unknown as AppServices);
  document.body.append(page.element);
  page.enter();
  const field = (name: string) => page.element.querySelector(`[data-field="${name}"]`);
  const password = field('password')?.querySelector('ion-input');
  if (password) password.value = 'correct horse';
  field('loginButton')?.dispatchEvent(new Event('click'));
  await new Promise((resolve) => setTimeout(resolve, 50));
  const secrets = [settings.signInNamePrefix, 'correct horse'].filter((secret) => log.includes(secret));
  return { calls, text: field('loginMessage')?.textContent, secrets };
}
