/**
 * Simplified Chinese names for five strength bands; range is the middle.
 */
export default {
  weak: '弱',
  leaning_weak: '偏弱',
  range: '均衡',
  leaning_strong: '偏强',
  strong: '强',
}
