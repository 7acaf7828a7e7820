/**
 * Explains in Japanese a locked price and the missing exits.
 */
export default { locked: '値幅制限のため約定不可', noExits: 'クイック取引には損切りと利確がありません' }
