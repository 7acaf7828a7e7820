/**
 * English labels telling official answers from those written from the user's prompt, which carry
 * an advice disclaimer. Stocks that could not be judged are passed on, not dropped.
 */
export default {
  byPlatform: 'Official',
  byMember: 'Your prompt',
  memberLead: 'Written by AI from your prompt · Not investment advice',
  covers: 'Answers: {names}',
  coversSep: ', ',
  byFilter: 'Stock filter',
  picksLead: 'Picked {n} of {from} stocks and handed them to the next block:',
  noReason: 'Not judged, passed on unchanged',
  unjudged: 'Not judged and passed on unchanged: {n}',
}
