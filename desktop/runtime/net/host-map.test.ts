/*
 * Checks how resolver rules turn a host and port into the address to connect to, with the rules
 * given as text instead of read from the command line.
 */
import { expect, test } from 'vitest'
import { mapHost } from './host-map.ts'

const RULES =
  'MAP www.example.com:443 127.0.0.1:8443, map *.example.com [::1], MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'

test.each([
  ['a rule may name the port that it moves', 'www.example.com', 443, '127.0.0.1:8443'],
  ['the first rule that matches counts', 'www.example.com', 80, '::1:80'],
  ['a star stands for any part of a name', 'a.b.example.com', 443, '::1:443'],
  ['a hidden host is not found', 'example.org', 443, 'nowhere'],
  ['an exception counts wherever it stands', '127.0.0.1', 5000, '127.0.0.1:5000'],
])('%s', (_behaviour, host, port, expected) => {
  const mapped = mapHost({ host, port }, RULES)
  expect(mapped ? `${mapped.host}:${mapped.port}` : 'nowhere').toBe(expected)
})

test('hosts below localhost are this computer, rules or not', () => {
  expect(mapHost({ host: 'app.localhost', port: 80 }, '')).toEqual({ host: '127.0.0.1', port: 80 })
  expect(mapHost({ host: 'example.org', port: 80 }, '')).toEqual({ host: 'example.org', port: 80 })
})
