/**
 * English texts that explain what the Agent can do while past bars are replayed. Training pauses
 * it altogether, so that it gives away none of the bars ahead. In a plain replay it may still
 * answer about the replayed pane, from data before {time}, and the banner says so. Answers written
 * later than the replay point are hidden or cannot be applied to the chart.
 */
export default {
  trainingPaused: 'Training is in progress, so the Agent is paused. It resumes when training ends.',
  trainingTitle: 'Agent paused',
  trainingBody:
    'Training is in progress. The Agent is paused so you do not see the bars ahead; it resumes when training ends.',
  serverUnsupported: 'The Agent is not available during replay on this server yet. It resumes when the replay ends.',
  unsupportedTitle: 'Not available during replay',
  banner:
    'Replay: the Agent uses only market data and information before {time}; the conversation before the replay is not used.',
  otherChart:
    'A replay is running. The Agent answers only about the replayed pane; switch to that pane or end the replay.',
  oneClickUnavailable: 'One-click analysis is not available during replay. Try again after the replay.',
  modeUnavailable: 'Scripts and alerts cannot run during replay. Try again after the replay.',
  actionIncompatible:
    'This answer was not written at or before the current replay point, so it cannot be applied to the chart during replay.',
  toolUnavailable: 'Not available in replay',
  answerHidden: 'This answer knows what comes later. It shows again on the live chart.',
}
