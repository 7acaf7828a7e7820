/**
 * Names trading styles in English, with a hint under the same key giving the evidence. {total}
 * counts gains for runs_profits, losses for cuts_losses and trades for the others.
 */
export default {
  aria: 'Trading style',
  patient: 'Patient',
  quick: 'Quick',
  runs_profits: 'Lets profits run',
  cuts_losses: 'Cuts losses',
  builds_up: 'Builds up',
  full_size: 'All in',
  hint: {
    patient: '{count} of {total} trades were held for long',
    quick: '{count} of {total} trades were closed soon',
    runs_profits: '{count} of {total} gains were larger than what was risked',
    cuts_losses: '{count} of {total} losses were kept small',
    builds_up: '{count} of {total} trades were built up in steps',
    full_size: '{count} of {total} trades took most of the account',
  },
}
