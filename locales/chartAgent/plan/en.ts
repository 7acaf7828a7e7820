/**
 * English texts for a plan of several steps. A cancel at {step} 3 leaves steps 1 and 2 done, while
 * a failure there takes them back, fully (rolledBack) or partly (rollbackIncomplete). {reason}
 * follows as its own sentence.
 */
export default {
  aria: 'A plan of {count} steps',
  summary: '{count} steps',
  runAll: 'Do all {count}',
  undoAllTitle: 'Take back all steps, the last one first',
  stepFailed: 'Failed',
  stepAborted: 'Not done',
  stepUnsupported: 'This page cannot do this step. Reload it and ask again.',
  stepIrreversible: 'This cannot be taken back',
  cancelledMidway: 'Step {step} was canceled. The steps before it are done.',
  rolledBack: 'Step {step} failed, so the steps before it were taken back. {reason}',
  rollbackIncomplete: 'Step {step} failed, and not all of the steps before it could be taken back. {reason}',
  failed: 'The steps could not be carried out',
}
