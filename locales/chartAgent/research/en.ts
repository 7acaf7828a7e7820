/**
 * English notice that an analysis needs results on the chart before questions.
 */
export default {
  resultsUnavailable: 'The analysis that you ask about has no results on this chart yet. Open it on the chart first.',
}
