export default {
  done: '完了',
  clickToPlace: 'クリックして配置',
  clickFirstPoint: '{points}点のうち最初の点をクリック',
  clickNextPoint: '{index}点目をクリック',
}
