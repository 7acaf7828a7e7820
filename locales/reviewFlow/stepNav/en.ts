export default {
  stageAria: 'Steps',
  stepTooltip: '{label}: {criteria}',
  contribution: 'Stocks from this step: {count}',
  persisted: 'Completed and saved',
  planAfterPhases: 'What to do on the next trading day',
  completedCount: '{completed} of {total} done',
  completedAria: 'Steps done: {count}',
  holdingsAnalysis: 'Holdings',
  holdingsDone: 'Holdings reviewed',
  holdingsHint: 'Decide on each holding, or write a note on the day',
}
