import { expect, test, vi } from 'vitest';
import { SupportDesk } from './SupportDesk.ts';

const identity = {
  key: 'key',
  domain: 'help.example',
  helpAddress: null,
  appId: { ios: 'app-ios', android: 'app-android' },
};

function supportDesk(changes: object = {}) {
  const desk = {
    install: vi.fn(),
    registerConversationCallbacks: vi.fn(),
    setNameAndEmail: vi.fn(),
    setUserIdentifier: vi.fn(),
    showFAQs: vi.fn(),
    showConversation: vi.fn(),
    showRateAlert: vi.fn(),
    ...changes,
  };
  const goTo = vi.fn();
  const service = new SupportDesk({ goTo }, () => ({ platform: 'android', desk }), identity);
  return { desk, goTo, service };
}

test('the help link leads to the help page wherever the support desk does not answer', () => {
  const fail = () => {
    throw new Error('no connection');
  };
  const broken = supportDesk({ showFAQs: fail });
  broken.service.install();
  const notInstalled = supportDesk();
  const goTo = vi.fn();
  for (const service of [broken.service, notInstalled.service, new SupportDesk({ goTo }, () => null)]) {
    service.showFaqs();
  }
  for (const opened of [broken.goTo, notInstalled.goTo, goTo])
    expect(opened).toHaveBeenCalledWith('HelpPage');
});

test('it is installed once, with the identity of this phone, and passes on how many answers wait', () => {
  const { desk, goTo, service } = supportDesk();
  const counts: number[] = [];
  service.setCountReceiver((count) => counts.push(count));
  service.install();
  service.install();
  expect(desk.install.mock.calls).toEqual([['key', 'help.example', 'app-android']]);
  desk.registerConversationCallbacks.mock.calls[0]?.[4](2);
  expect(counts).toEqual([2]);
  service.showFaqs();
  expect(goTo).not.toHaveBeenCalled();
});
