/**
 * Korean texts for such a holding; the share unit follows `{quantity}`.
 */
export default {
  fromShot: '지난 이미지에 있음',
  last: '{quantity}주, 단가 {cost}',
}
