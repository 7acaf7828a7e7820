/**
 * Japanese labels for two dataset tools and two reasons for refusal.
 */
export default {
  toolDiscover: '研究データを探す',
  toolRead: '研究データを読み取る',
  notIntegrated: 'このデータセットはまだ利用できません',
  scopeRestricted: 'このデータセットは公開されていません',
}
