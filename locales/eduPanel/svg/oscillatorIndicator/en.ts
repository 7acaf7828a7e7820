/**
 * English oscillator drawing labels; `n5` and `n6` repeat the texts of `n1` and `n2` under their
 * own keys.
 */
export default {
  n1: 'Overbought',
  n2: 'Oversold',
  n3: 'Golden cross',
  n4: 'Death cross',
  n5: 'Overbought',
  n6: 'Oversold',
}
