/**
 * Supplies the Korean label with which the user permits model use.
 */
export default {
  consent: '모델 사용 허용',
}
