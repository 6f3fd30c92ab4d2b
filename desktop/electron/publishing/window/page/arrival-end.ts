/** The event that ends a document's own hold on publish clicks, in whichever of its worlds that stands. */
export const ARRIVAL_ENDS = 'vyr-arrival-ends'
