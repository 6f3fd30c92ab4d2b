/** What the host keeps on a document in its isolated world, where the page's scripts can't see it. */
interface HostMarks {
  __vyrPublishingDocumentToken?: string
  __vyrPublishingManualMode?: boolean
  __vyrPublishingRetained?: boolean
  __vyrPublishingMayBeSent?: boolean
}

export function hostMarks(): HostMarks {
  return document as Document & HostMarks
}

/** The browser may run a script long after the host has stopped waiting for it. */
export function isLate(deadline: number): boolean {
  return Date.now() > deadline
}

/** Whether this is the document at that address, and its markup has arrived. */
export function shows(href: string): boolean {
  return location.href === href && document.readyState !== 'loading'
}
