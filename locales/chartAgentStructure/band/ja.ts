/**
 * Japanese names for five strength bands; range is the balanced middle.
 */
export default {
  weak: '弱い',
  leaning_weak: 'やや弱い',
  range: '均衡',
  leaning_strong: 'やや強い',
  strong: '強い',
}
