/**
 * English texts for the release notes, which run from oldest to newest. Cards share a title but
 * differ in their other parts: clearChart has three captions in place of a body, drawing adds a
 * hint, and affiliate adds a callout and an action. The name updates occurs twice: cards.updates
 * is a card's own heading and body, while the top-level updates holds group headings and a flat
 * list of items, with no link between an item and its group. Figures such as nine charts, five
 * languages and four themes are plain words, so they need editing by hand when the product
 * changes.
 */
export default {
  title: "What's new",
  description: 'The notes of each release, the newest last.',
  released: 'Released {date}',
  latest: 'Latest',
  read: 'Read',
  unread: 'New',
  done: 'Done',
  playVideo: 'Play video',
  cards: {
    clearChart: {
      title: 'The chart comes first',
      left: 'Dark themes',
      mid: 'Light themes',
      right: 'Up to nine charts',
    },
    drawing: {
      title: 'Draw on the chart',
      body: 'Take a tool from the bar at the left. Drawings stay with their instrument and follow your account.',
      hint: 'Every change to a drawing can be undone.',
    },
    affiliate: {
      title: 'Invite friends',
      body: 'Share your invite link and earn a commission.',
      callout: 'Your invite code is here',
      action: 'See the program',
    },
    updates: {
      title: 'Also in this release',
      body: 'Everything runs on this machine, and all markets are simulated.',
    },
    agent: {
      title: 'Ask the Agent',
      body: 'It answers with figures and their sources, screens stocks and draws on the chart.',
    },
    market: {
      title: 'The market beside the chart',
      body: 'Rankings, sectors and company data open in the right panel.',
    },
    review: {
      title: 'Daily review',
      body: 'Your holdings, watch list and battle plan stand in one window, for the hour after the close.',
    },
    training: {
      title: 'Train on past bars',
      body: 'Trade a stock whose name is hidden, bar by bar, and then see what your trades were worth.',
    },
    lessons: {
      title: 'Lessons that use your chart',
      body: 'Each explains one pattern and finds it on the open chart.',
    },
    windows: {
      title: 'Charts in windows of their own',
      body: 'In the desktop window, a chart can move to another screen. Drawings and settings stay the same everywhere.',
    },
    phone: {
      title: "On a phone's screen, too",
      body: 'Charts, watchlist and alerts of the same account, laid out for a small screen.',
    },
  },
  updates: {
    groups: {
      markets: 'Markets',
      workspace: 'Workspace',
    },
    items: {
      live: 'Live charts of stocks, futures, forex and crypto',
      watchlist: 'A watchlist with groups',
      indicators: 'Built-in indicators with their own settings',
      analyses: 'ChanLun, smart money, divergences and other analyses',
      scripts: 'Pine scripts with backtests',
      alerts: 'Alerts on prices, indicators and strategies',
      sync: 'Layout, watchlist and drawings follow your account',
      settings: 'Five languages, four themes and your own shortcuts',
      export: 'All your data in one file',
    },
  },
}
