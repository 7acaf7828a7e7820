/**
 * English texts for replaying history bar by bar and for training on it. The nested shell group
 * warns that leaving closes the open position at the current price, and explains why a timeframe
 * switch was refused. The randomStart messages separate a connection failure from settings that
 * match no stock.
 */
export default {
  shell: {
    guardCancel: 'Keep training',
    guardPositionSettleNote: 'The open position is closed at the current price, and the question ends.',
    timeframeNoHistory: 'That timeframe has no bars for this moment, so the replay stays on the previous one',
    timeframeTrainingUnfinished:
      'No bar of that timeframe has closed since training began, so the replay stays on the previous one',
  },
  title: 'Replay',
  recrop: 'Choose another start',
  stepBack: 'Step back',
  stepForward: 'Step forward',
  play: 'Play',
  pause: 'Pause',
  speed: 'Speed',
  jumpToDate: 'Go to a date',
  exit: 'Exit replay',
  lastBar: 'Last bar reached',
  coverTitle: 'Hidden during the replay',
  coverHint: 'This chart would show how the replay goes on.',
  buttonTooltip: 'Play history again, bar by bar',
  randomStartNetworkFailed: 'No question could be loaded. Check the connection and try again.',
  randomStartEmpty: 'No stock fits these settings. Choose another board or a shorter question.',
}
