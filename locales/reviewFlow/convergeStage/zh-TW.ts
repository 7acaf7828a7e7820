/**
 * Traditional Chinese actions for narrowing the stocks; {name} follows the verb without a space.
 */
export default {
  keep: '保留{name}',
  unkeep: '取消保留{name}',
  keepBtn: '保留',
  drop: '剔除',
  restore: '恢復',
}
