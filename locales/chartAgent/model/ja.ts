/**
 * Japanese model messages; particles attach directly to the inserted name.
 */
export default {
  imageUnsupported: '{name}は画像を読み取れません',
  switched: '{name}に切り替えました',
}
