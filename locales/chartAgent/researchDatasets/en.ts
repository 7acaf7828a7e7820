export default {
  toolDiscover: 'Find research datasets',
  toolRead: 'Read research dataset',
}
