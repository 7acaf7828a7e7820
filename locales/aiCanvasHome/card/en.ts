/**
 * English canvas card text; the running, failed and date lines have shorter forms that drop the
 * block number, headline or time.
 */
export default {
  never: 'Not run yet',
  when: '{day} close · {time}',
  day: '{day} close',
  running: 'Running · block {n} of {total}',
  runningPlain: 'Running',
  progress: 'See progress',
  failed: 'Run failed',
  failedWith: 'Run failed · {headline}',
  edit: 'Edit canvas',
  remove: 'Delete canvas',
  removeRunning: 'Running — delete it after it finishes',
}
