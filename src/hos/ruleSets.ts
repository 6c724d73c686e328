import { alaska2012, alaskaSettings } from './alaska2012.ts';
import { canada2007, canadaSettings } from './canada2007.ts';
import type { RuleSet, Settings } from './RuleSet.ts';
import { usa2012, usa2014, usaSettings } from './usa.ts';

interface Regulations {
  rules(settings: Settings): RuleSet;
  readonly settings: typeof usaSettings | typeof alaskaSettings | typeof canadaSettings;
  /** Whether a driver can choose them; who has others keeps them. */
  readonly isOffered: boolean;
}
const regulations = new Map<string, Regulations>([
  ['USA 2014', { rules: usa2014, settings: usaSettings, isOffered: true }],
  ['USA 2012', { rules: usa2012, settings: usaSettings, isOffered: false }],
  ['Alaska 2012', { rules: alaska2012, settings: alaskaSettings, isOffered: true }],
  ['Canada 2007', { rules: canada2007, settings: canadaSettings, isOffered: true }],
]);

export const offeredRegulations = [...regulations].flatMap(([name, { isOffered }]) =>
  isOffered ? [name] : [],
);

/** The keys under which drivers keep what they choose under any rules. */
export const ruleSettingKeys = [...regulations.values()].flatMap(({ settings: { limits, restart } }) =>
  restart ? [limits.key, restart.key] : [limits.key],
);

/** The rule set that the driver's settings name and shape; null when they name none that the app has. */
export const chosenRuleSet = (settings: Settings): RuleSet | null =>
  regulations.get(settings.getSetting('government.regulations', 'USA 2014') ?? '')?.rules(settings) ?? null;

/** What the driver chooses under the rules of that name. */
export const ruleSettings = (name: string | null) => regulations.get(name ?? '')?.settings ?? canadaSettings;
