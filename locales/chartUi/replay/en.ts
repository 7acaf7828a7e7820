export default {
  shell: {
    timeframeNoHistory: 'That timeframe has no bars for this moment, so the replay stays on the previous one',
    timeframeTrainingUnfinished:
      'No bar of that timeframe has closed since training began, so the replay stays on the previous one',
  },
}
