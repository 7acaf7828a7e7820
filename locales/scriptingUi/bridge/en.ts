export default {
  engineLoading: 'The {lang} engine is loading.',
  engineNotReady: "The {lang} engine isn't ready yet. Run again in a moment.",
  runFailed: "The script didn't finish. Run it again.",
}
