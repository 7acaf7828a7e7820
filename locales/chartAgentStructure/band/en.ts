/**
 * English names for five strength bands; range is the balanced middle.
 */
export default {
  weak: 'Weak',
  leaning_weak: 'Leaning weak',
  range: 'Balanced',
  leaning_strong: 'Leaning strong',
  strong: 'Strong',
}
