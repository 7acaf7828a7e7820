/**
 * Japanese strength heading, with a full sentence when candles are too few.
 */
export default {
  label: '強さ',
  unavailable: 'ローソク足が少なく強さを判断できません',
}
