/**
 * English tab names of the training hub; `tabsAria` labels the group.
 */
export default {
  tabsAria: 'Training',
  mine: 'Mine',
  board: 'Leaderboard',
}
