/**
 * Supplies the Simplified Chinese label with which the user permits model use.
 */
export default {
  consent: '允许使用模型',
}
