/** The fetch that every request of the console goes through. Answers exactly like the platform's. */
export const observedApiFetch: typeof fetch = (request, options) => fetch(request, options)
