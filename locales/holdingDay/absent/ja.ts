/**
 * Japanese texts for such a holding; the share unit follows `{quantity}`.
 */
export default {
  fromShot: '前回の画像にあり',
  last: '{quantity}株、取得単価{cost}',
}
