/**
 * Japanese actions for narrowing the stocks; the particle を follows {name} directly.
 */
export default {
  keep: '{name}を残す',
  unkeep: '{name}を残さない',
  keepBtn: '残す',
  drop: '外す',
  restore: '戻す',
}
