/**
 * English status lines for a script engine, whose language name fills {lang}.
 */
export default {
  engineLoading: 'The {lang} engine is loading.',
  engineNotReady: 'The {lang} engine is not ready yet. Run again in a moment.',
  runFailed: 'The script did not finish. Run it again.',
}
