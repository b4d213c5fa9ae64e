export { prepareFTS5Query } from '../../database/fullTextSearch.ts';
export { deconstructForKG } from './deconstructForKG.ts';
export { findPastDate } from './findPastDate.ts';
