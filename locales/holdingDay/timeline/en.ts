/**
 * English texts for recorded days; `changes` uses signs, such as +2 −1 ↑0 ↓3.
 */
export default {
  empty: 'No days recorded yet',
  count: 'Holdings: {n}',
  changes: '+{added} −{cleared} ↑{increased} ↓{reduced}',
  more: 'Earlier days',
  failed: 'Failed to load the recorded days',
}
