export default {
  clicked: '{label}',
  markOnChart: 'Key levels marked on the chart',
  source: 'Answer',
  sourceTitle: 'Go to the answer with these levels',
}
