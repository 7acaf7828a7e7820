export default {
  layer: 'Scripts',
  anchorVwap: 'Anchor VWAP here',
  errorAtLine: 'Line {line}: {message}',
  withHint: '{message}. {hint}',
}
