/**
 * Traditional Chinese short label for the action that records holdings.
 */
export default {
  short: '記錄持股',
}
