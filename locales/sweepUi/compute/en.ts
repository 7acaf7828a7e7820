/**
 * English compute task errors; a {ms} of 30000 reads "(30000ms)", without conversion.
 */
export default {
  unknownTaskType: 'Unregistered task type: {type}',
  timeout: 'Task timed out ({ms}ms)',
  analysisPoolUnavailable: 'The analysis workers are not available.',
}
