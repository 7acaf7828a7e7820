/**
 * Simplified Chinese texts for a player's page; `bioMore` and `bioLess` unfold and fold the text.
 */
export default {
  back: '返回',
  notFoundTitle: '该选手已不存在',
  notFoundHint: '账号已注销，或链接已失效。',
  edit: '编辑资料',
  selfNote: '这是别人看到的你。',
  bioMore: '展开',
  bioLess: '收起',
  bioDisclaimer: '内容由选手本人填写，不构成建议。',
  rewardDays: '{count} 天获奖',
}
