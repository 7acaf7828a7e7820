/**
 * Japanese pointer labels; corner brackets set the inserted name apart.
 */
export default {
  label: '場所を表示',
  show: '「{name}」の場所を表示',
}
