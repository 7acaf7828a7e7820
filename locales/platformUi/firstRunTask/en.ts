/**
 * Wording for a checklist that introduces the workbench. Each entry under tasks pairs a short
 * label with a hint on what to do or expect, and the task keys are identifiers that stay the same
 * across languages. Go by the text, not the key: tryReverse is about ranking strategies by
 * backtest. The done entry starts with a comma because it continues other text, so "Open an
 * instrument" becomes "Open an instrument, done". showAll turns 15 into "All 15 steps" and has no
 * singular form. Dismiss puts the list off, while neverShow ends it for good.
 */
export default {
  title: 'First steps',
  intro: 'Choose a step to see where it is done.',
  allDone: 'All done. The workbench is yours.',
  done: ', done',
  showAll: 'All {count} steps',
  dismiss: 'Later',
  neverShow: "Don't show again",
  categories: {
    beginner: 'Basics',
    expert: 'Going further',
    advanced: 'Advanced',
  },
  tasks: {
    pickStock: {
      label: 'Open an instrument',
      description: 'Search by name or code',
    },
    addWatchlist: {
      label: 'Add to the watchlist',
      description: 'Keep its price in view',
    },
    viewMarket: {
      label: 'Look at the market',
      description: "Figures, news and order flow of the chart's instrument",
    },
    tryAi: {
      label: 'Ask the Agent',
      description: 'Have the chart explained',
    },
    drawTrendline: {
      label: 'Draw a trend line',
      description: 'Take the tool, then click two points',
    },
    addIndicator: {
      label: 'Add an indicator',
      description: 'Such as RSI or Bollinger Bands',
    },
    createAlert: {
      label: 'Create an alert',
      description: 'Be told when a price is reached',
    },
    tryMultiscreen: {
      label: 'Show several charts',
      description: 'Choose a layout of up to nine',
    },
    useReplay: {
      label: 'Replay the past',
      description: 'Step through history bar by bar',
    },
    openReviewWorkspace: {
      label: 'Review the day',
      description: "Holdings, notes and tomorrow's plan",
    },
    openOrderflow: {
      label: 'Open the order flow',
      description: 'See who is buying and selling',
    },
    viewDragonList: {
      label: 'See the Dragon-Tiger list',
      description: "The day's largest buyers and sellers",
    },
    tryInvertScale: {
      label: 'Invert the price scale',
      description: 'See the same trend upside down',
    },
    tryReverse: {
      label: 'Rank strategies',
      description: 'Backtest many on one instrument',
    },
    runTemplate: {
      label: 'Run a template',
      description: 'Start from a ready-made strategy',
    },
  },
}
