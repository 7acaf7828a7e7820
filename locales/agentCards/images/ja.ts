/**
 * Japanese label for adding images; the noun carries no plural.
 */
export default {
  pick: '画像を追加',
}
