/**
 * English label for running again, kept apart from the first-run label in `run`.
 */
export default {
  label: 'Run again',
}
