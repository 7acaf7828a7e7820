/**
 * English refusals of an action, each with a way on; the ticket limit is fixed text.
 */
export default {
  targetChanged: 'What this is about has changed since the answer, so nothing was done. Ask again.',
  alertLimit: 'You have as many alerts as there is room for. Delete one first.',
  ticketLimit: 'The Agent sends ten tickets a day at most. Write this one under Support yourself.',
}
