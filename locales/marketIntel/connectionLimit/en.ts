/**
 * Wording for a window whose live prices stopped at the connection limit. Use messageWithLimit
 * when the number is known; 1 and 30 in hoursMinutes give "1 h 30 min".
 */
export default {
  title: 'Too many live connections',
  message: 'Live prices are paused in this window. Close another window, then reconnect.',
  messageWithLimit:
    'The limit for one account is {limit}, so live prices are paused in this window. Close another window, then reconnect.',
  client: 'Client',
  connected: 'Connected for',
  reconnect: 'Reconnect',
  clients: {
    web: 'Browser',
    desktop: 'Desktop app',
    mobile: 'Phone app',
  },
  duration: {
    seconds: '{n} s',
    minutes: '{n} min',
    hoursMinutes: '{h} h {m} min',
  },
}
