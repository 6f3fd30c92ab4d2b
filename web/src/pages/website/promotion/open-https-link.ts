/** The addresses come from the service; anything but https opens nothing. */
export function openHttpsLink(url: string): void {
  if (url.startsWith('https://')) window.open(url, '_blank', 'noopener,noreferrer')
}
