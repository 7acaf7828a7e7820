/**
 * Simplified Chinese labels, worded as switching a script on and off.
 */
export default {
  enableScript: '启用脚本',
  disableScript: '停用脚本',
}
