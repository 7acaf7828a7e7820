/**
 * English run progress: 3 done of 8 reads "Running 3/8".
 */
export default {
  running: 'Running {done}/{total}',
  slow: 'Reading the data takes a while',
}
