/**
 * Traditional Chinese labels, worded as switching a script on and off.
 */
export default {
  enableScript: '啟用腳本',
  disableScript: '停用腳本',
}
