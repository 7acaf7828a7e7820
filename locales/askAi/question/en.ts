/**
 * English ready-made questions for the AI. They name no instrument and lean on words like "it" and
 * "these", so the subject must come from elsewhere.
 */
export default {
  today: 'How does it stand today?',
  levels: 'Where are the key levels?',
  volume: 'How has the volume been?',
  sinceAlert: 'How has the price moved since?',
  newsMeaning: 'What does it say?',
  newsPrice: 'How has the price moved since?',
  researchMeaning: 'What does it say?',
  tradeTiming: 'Where did the chart stand at these trades?',
  holdingsToday: 'What moved them today?',
  standsOut: 'What stands out?',
}
