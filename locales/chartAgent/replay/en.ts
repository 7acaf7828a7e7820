export default {
  trainingPaused: 'The agent is paused during training.',
  oneClickUnavailable: 'One-click analysis is not available during a replay.',
}
