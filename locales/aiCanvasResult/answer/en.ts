export default {
  byPlatform: 'Official',
  byMember: 'Your prompt',
  memberLead: 'Written by AI from your prompt · Not investment advice',
  covers: 'Answers: {names}',
  coversSep: ', ',
  byFilter: 'Stock filter',
  picksLead: '{n} of {from} stocks were picked and handed to the next block:',
  noReason: 'Not judged by AI, passed on unchanged',
  unjudged: 'AI did not judge {n} stocks. They were passed on unchanged.',
}
