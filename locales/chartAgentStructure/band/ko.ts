/**
 * Korean names for five strength bands; range is the balanced middle.
 */
export default {
  weak: '약함',
  leaning_weak: '다소 약함',
  range: '균형',
  leaning_strong: '다소 강함',
  strong: '강함',
}
