export default {
  historicalDate: 'This step is not shown for {date}',
  historicalBody:
    'Only the latest review can be worked on here. The market, the holdings and the plan of that day are still open to read.',
  globalCutoff: 'Figures',
  sourceStatus: 'Source',
  pausedDomains: 'Not shown',
  pausedDomainList: 'Sectors, news, stocks',
}
