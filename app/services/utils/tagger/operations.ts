export { searchExpression } from '../../database/fullTextSearch.ts';
export { deconstructForKG } from './deconstructForKG.ts';
export { findComingDate } from './findComingDate.ts';
export { findPastDate } from './findPastDate.ts';
