/**
 * English label for a run, reached as `aiCanvasShared.run.label`.
 */
export default {
  label: 'Run',
}
