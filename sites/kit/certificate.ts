/**
 * A certificate that nobody trusts: browsers accept it only when a test tells them to ignore
 * certificate errors, so its key is no secret.
 */
export const certificate = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgRs7sBolDc142c+2v
uk6hcLVHW+3Eaatd90dmctkmwgWhRANCAARQCtY1FkCQd9w3rFbABUhQMFDhUU9a
59s5uzIQmXCHKejte0XF39iz7HWCycqS9BJ7MxcqBje6I9PRSe6EqZbj
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBiDCCAS+gAwIBAgIUL1/ZjygytcL0VZ3lDgMXNHtMvfMwCgYIKoZIzj0EAwIw
GTEXMBUGA1UEAwwOc3RhbmQtaW4gc2l0ZXMwIBcNMjYxMjI2MDYwNzU2WhgPMjEy
NjEyMDIwNjA3NTZaMBkxFzAVBgNVBAMMDnN0YW5kLWluIHNpdGVzMFkwEwYHKoZI
zj0CAQYIKoZIzj0DAQcDQgAEUArWNRZAkHfcN6xWwAVIUDBQ4VFPWufbObsyEJlw
hyno7XtFxd/Ys+x1gsnKkvQSezMXKgY3uiPT0UnuhKmW46NTMFEwHQYDVR0OBBYE
FGJLBsIofbpFT0Pu6pEXVxmmrKguMB8GA1UdIwQYMBaAFGJLBsIofbpFT0Pu6pEX
VxmmrKguMA8GA1UdEwEB/wQFMAMBAf8wCgYIKoZIzj0EAwIDRwAwRAIgb35F82d3
4rE+54C3dVTXuhacGOTJaTWIq9im0qz4sMACICnerAh/CCp/vR6yPBlZ7sG9ZHG3
J2n7zTtYxaDXqWn7
-----END CERTIFICATE-----`,
}
