/**
 * English chart labels and script error formats. withHint adds the full stop itself, so {message}
 * should come without one.
 */
export default {
  layer: 'Scripts',
  anchorVwap: 'Anchor VWAP here',
  errorAtLine: 'Line {line}: {message}',
  errorOnBar: '{message} (bar {bar})',
  withHint: '{message}. {hint}',
}
