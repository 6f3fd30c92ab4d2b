/*
 * Saves the website's filing number and domain, and carries domain requests from the user's side
 * to the operator's review, with the replies left unparsed.
 */
import { call, path, type Version, write } from '../call.ts'

/** The website's address and filing number; the operator reviews each wish for a domain. */
export const domains = {
  getFiling: () => call('GET', '/website/filing-number'),
  saveFiling: (filingNumber: string) =>
    write('PUT', '/website/filing-number', { body: { filingNumber } }),
  saveWebsiteDomain: (domain: string) => write('PUT', '/website/domain', { body: { domain } }),

  domainRequests: () => call('GET', '/website/domain-requests'),
  // An empty `requestType` becomes undefined and is left out of the JSON, just as when none is
  // given.
  createDomainRequest: (domain: string, requestNote: string, requestType?: string) =>
    write('POST', '/website/domain-requests', {
      body: { domain, requestNote, requestType: requestType || undefined },
    }),
  openPlatformSubdomain: (prefix: string) =>
    write('POST', '/website/domain-requests/platform', { body: { prefix } }),

  domainAdmin: () => call('GET', '/domain-requests'),
  // `expectedVersion` is required and goes back in the body with the decision.
  reviewDomainAdmin: (
    domainRequestId: string,
    status: string,
    adminNote: string,
    expectedVersion: Version,
  ) =>
    write('PUT', path`/domain-requests/${domainRequestId}`, {
      body: { status, adminNote, expectedVersion },
    }),
}
