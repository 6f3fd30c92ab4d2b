/** Tells a document that the run's guard has come, in whichever of its worlds that stands. */
export const GUARD_STANDS = 'vyr-guard-stands'
