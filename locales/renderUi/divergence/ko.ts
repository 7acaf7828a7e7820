/**
 * Gives short Korean divergence tags, wording top and bottom as high and low points.
 */
export default {
  triple: '삼중',
  hidden: '히든',
  forming: '·형성 중',
  subTop: '고점',
  subBottom: '저점',
}
