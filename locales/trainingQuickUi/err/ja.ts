export default { locked: '値幅制限のため約定できません', noExits: 'クイック取引には損切りと利確がありません' }
