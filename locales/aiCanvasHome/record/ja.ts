/**
 * Japanese short label for the action that records holdings.
 */
export default {
  short: '保有銘柄を記録',
}
