/**
 * Gives short Japanese divergence tags, with 天 for top and 底 for bottom.
 */
export default {
  triple: 'トリプル',
  hidden: 'ヒドゥン',
  forming: '·形成中',
  subTop: '天',
  subBottom: '底',
}
