/**
 * Korean label for a run; `rerun` puts 다시 before the same word.
 */
export default {
  label: '실행',
}
