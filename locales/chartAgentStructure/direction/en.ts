/**
 * English direction names; unknown is kept apart from a sideways market.
 */
export default {
  up: 'Up',
  down: 'Down',
  sideways: 'Sideways',
  unknown: 'Unclear',
}
