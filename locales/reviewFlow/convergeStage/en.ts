/**
 * English actions for narrowing the stocks; keepBtn is the wording without a {name}.
 */
export default {
  keep: 'Keep {name}',
  unkeep: 'No longer keep {name}',
  keepBtn: 'Keep',
  drop: 'Drop',
  restore: 'Restore',
}
