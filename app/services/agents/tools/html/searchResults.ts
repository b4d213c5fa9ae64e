/** What the search engine's page has for each result. */
export const SEARCH_RESULTS = 'ol.react-results--main > li';
