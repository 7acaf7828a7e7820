/**
 * Korean actions for narrowing the stocks; {name} takes no particle, so its ending does not
 * matter.
 */
export default {
  keep: '{name} 유지',
  unkeep: '{name} 유지 해제',
  keepBtn: '유지',
  drop: '제외',
  restore: '복원',
}
