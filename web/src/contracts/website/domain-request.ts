import { asFlag, asText, lenient } from '../lenient.ts'
import { keyOf, listFromReply, readId, textOr } from '../readers.ts'

export const DOMAIN_REQUEST_STATUS_LABELS = {
  pending: '待处理',
  processing: '处理中',
  completed: '已完成',
  rejected: '已驳回',
} as const
export type DomainRequestStatus = keyof typeof DOMAIN_REQUEST_STATUS_LABELS

const readDomainRequest = lenient({
  id: readId,
  domain: asText,
  status: asText,
  /** It is open, or its binding is in force. */
  active: asFlag,
  requestNote: asText,
  adminNote: asText,
  createdAt: asText,
  requestType: (value) => textOr(value, 'website'),
  platformSubdomain: asFlag,
  userId: readId,
  username: asText,
  agentName: asText,
  version: readId,
})

/** A wish for a website's domain or an agent's sign-in domain, which the operator settles by hand. */
export type DomainRequest = ReturnType<typeof readDomainRequest>

export function readDomainRequests(reply: unknown): DomainRequest[] {
  return listFromReply(reply).map(readDomainRequest)
}

/** `unknown` is the label of a status that the console doesn't know. */
export function domainRequestLabel({ status, active }: DomainRequest, unknown = status): string {
  if (status === 'completed' && !active) return '已解除'
  return keyOf(DOMAIN_REQUEST_STATUS_LABELS)(status)
    ? DOMAIN_REQUEST_STATUS_LABELS[status]
    : unknown
}

/** The operator has yet to settle it, and until then no other request can be made. */
export function isOpenDomainRequest({ active, status }: DomainRequest): boolean {
  return active && (status === 'pending' || status === 'processing')
}
