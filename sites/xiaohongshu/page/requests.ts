/** A request to one of the platform's other hosts. Fails unless it was taken. */
export async function send(method: string, address: string, content?: File | object) {
  const json = content && !(content instanceof File)
  const reply = await fetch(address, {
    method,
    credentials: 'include',
    headers: json ? { 'content-type': 'application/json' } : {},
    body: content instanceof File ? content : JSON.stringify(content),
  })
  if (!reply.ok) throw new Error(`${address} answered ${reply.status}`)
  return (await reply.json()) as unknown
}
