/**
 * Supplies the Japanese label with which the user permits model use.
 */
export default {
  consent: 'モデルの使用を許可',
}
