/**
 * Supplies the Traditional Chinese label with which the user permits model use.
 */
export default {
  consent: '允許使用模型',
}
