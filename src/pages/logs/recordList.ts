import { Template } from '../../ui/binder.ts';
import html from './ShowAllLogEvents.html?raw';

/** Both lists of records look alike. */
export const recordListTemplate = new Template('ShowAllLogEvents', html);
