/**
 * Korean tab names of the training hub; `mine` reads as own records.
 */
export default {
  tabsAria: '트레이닝',
  mine: '내 기록',
  board: '랭킹',
}
