// Every module that defines record classes; the list of record types is made from what they export.
export * from './accounts.ts';
export * from './activityEvents.ts';
export * from './assets.ts';
export * from './assignments.ts';
export * from './bookkeeping.ts';
export * from './costEvents.ts';
export * from './DefaultViolationMessage.ts';
export * from './DriverLog.ts';
export * from './DutyStatusLogEvent.ts';
export * from './images.ts';
export * from './LogEvent.ts';
export * from './loads.ts';
export * from './messages.ts';
export * from './places.ts';
export * from './settings.ts';
export * from './statistics.ts';
export * from './ZR48.ts';
