export { searchExpression } from '../../database/fullTextSearch.ts';
export { deconstructForKG } from './deconstructForKG.ts';
export { findNames } from './findNames.ts';
export { findPastDate } from './findPastDate.ts';
export { findWantedTool, hasTwoWishes, wantsReminder } from './time/findWantedTool.ts';
export { isMostlyTime, namesTime } from './time/isMostlyTime.ts';
export { readLength, readMinutesBefore, readTime } from './time/readTime.ts';
