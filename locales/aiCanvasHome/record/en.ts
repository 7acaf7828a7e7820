/**
 * English short label for the action that records holdings.
 */
export default {
  short: 'Record holdings',
}
