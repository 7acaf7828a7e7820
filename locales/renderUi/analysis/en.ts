/**
 * Counts extra or collapsed signals in English; _one keys are singular.
 */
export default {
  moreSignals: '+{count} more signals',
  moreSignals_one: '+{count} more signal',
  moreMarkers: '+{count} more',
  foldedSignals: '+{count} signals collapsed',
  foldedSignals_one: '+{count} signal collapsed',
}
