/**
 * English mobile navigation texts; turnPage means going to landscape and standUp returning to
 * portrait.
 */
export default {
  tabbarAria: 'Main navigation',
  turnPage: 'Chart in landscape',
  standUp: 'Back to portrait',
}
