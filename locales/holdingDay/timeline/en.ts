export default {
  empty: 'No days recorded yet',
  count: 'Holdings: {n}',
  changes: '+{added} −{cleared} ↑{increased} ↓{reduced}',
  more: 'Earlier days',
  failed: 'The recorded days could not be loaded',
}
