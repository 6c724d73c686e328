import { alaska2012, alaskaSettings } from './alaska2012.ts';
import { canada2007, canadaSettings } from './canada2007.ts';
import type { RuleSet, Settings } from './RuleSet.ts';
import { usa2012, usa2014, usaSettings } from './usa.ts';

interface Regulations {
  rules(settings: Settings): RuleSet;
  readonly settings: typeof usaSettings | typeof alaskaSettings | typeof canadaSettings;
}
const regulations = new Map<string | null, Regulations>([
  ['USA 2014', { rules: usa2014, settings: usaSettings }],
  ['USA 2012', { rules: usa2012, settings: usaSettings }],
  ['Canada 2007', { rules: canada2007, settings: canadaSettings }],
  ['Alaska 2012', { rules: alaska2012, settings: alaskaSettings }],
]);

/** The rule set that the driver's settings name and shape; null when they name none of the four. */
export const chosenRuleSet = (settings: Settings): RuleSet | null =>
  regulations.get(settings.getSetting('government.regulations', 'USA 2014'))?.rules(settings) ?? null;

/** What the driver chooses under the rules of that name. */
export const ruleSettings = (name: string | null) => regulations.get(name)?.settings ?? canadaSettings;
