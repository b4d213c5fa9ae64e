/** Matches a result on the search engine's page. */
export const SEARCH_RESULTS = 'ol.react-results--main > li';
/** Matches when the page has enough results. */
export const ENOUGH_RESULTS = `${SEARCH_RESULTS}:nth-child(3)`;
