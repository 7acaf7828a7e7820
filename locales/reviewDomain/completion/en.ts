/**
 * Pairs, for the five review steps, an English hint on what completes the step with a line of
 * evidence. One kept stock is the stated minimum; 5 to 10 is advice.
 */
export default {
  stepHint: {
    market: 'Go through the whole checklist',
    sector: 'Watch at least one stock from a sector',
    dragon: 'Watch at least one stock from the list',
    news: 'Mark at least one news item',
    stock: 'Keep at least one stock, better 5 to 10',
  },
  evidence: {
    marketChecked: 'Checklist done',
    sectorWatch: 'From sectors: {count}',
    dragonWatch: 'From the Dragon-Tiger list: {count}',
    newsHandled: 'News items marked: {count}',
    stockConverged: 'Kept: {count}',
  },
}
