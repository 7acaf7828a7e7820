/**
 * English wording for Wyckoff readings of a chart: the kind of range, how far it has developed,
 * its phases, its price levels and its events. The events and eventsShort groups use the same
 * sixteen keys, so an event added to one needs its twin in the other. Short forms can lose detail:
 * sc and bc both read "Climax", and the long forms tell selling from buying. The name "Hypothesis"
 * presents the reading as tentative.
 */
export default {
  "hypothesis": "Hypothesis",
  "kinds": {
    "accumulation": "Accumulation",
    "reaccumulation": "Reaccumulation",
    "distribution": "Distribution",
    "redistribution": "Redistribution"
  },
  "states": {
    "forming": "Forming",
    "confirmed": "Confirmed",
    "completed": "Completed",
    "failed": "Failed"
  },
  "card": {
    "invalidation": "Invalidation",
    "measured1": "Measured move 1",
    "measured2": "Measured move 2",
    "pnfConservative": "P&F conservative",
    "pnfAggressive": "P&F aggressive"
  },
  "phases": {
    "a": "Phase A",
    "b": "Phase B",
    "c": "Phase C",
    "d": "Phase D",
    "e": "Phase E"
  },
  "eventsShort": {
    "ps": "Support",
    "sc": "Climax",
    "psy": "Supply",
    "bc": "Climax",
    "ar": "Rally",
    "st": "Retest",
    "spring": "Spring",
    "test": "Test",
    "sos": "Strength",
    "lps": "Last support",
    "bu": "Back-up",
    "ut": "Upthrust",
    "utad": "Last upthrust",
    "sow": "Weakness",
    "lpsy": "Last supply",
    "reaction": "Reaction"
  },
  "events": {
    "ps": "Preliminary support",
    "sc": "Selling climax",
    "psy": "Preliminary supply",
    "bc": "Buying climax",
    "ar": "Automatic rally",
    "st": "Secondary test",
    "spring": "Spring below support",
    "test": "Test of the extreme",
    "sos": "Sign of strength",
    "lps": "Last point of support",
    "bu": "Back-up to the range",
    "ut": "Upthrust above resistance",
    "utad": "Upthrust after distribution",
    "sow": "Sign of weakness",
    "lpsy": "Last point of supply",
    "reaction": "Automatic reaction"
  }
}
