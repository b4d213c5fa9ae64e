export { searchExpression } from '../../database/fullTextSearch.ts';
export { deconstructForKG } from './deconstructForKG.ts';
export { findComingDate, findDate } from './findComingDate.ts';
export { findPastDate } from './findPastDate.ts';
