export { PlaceholderPage as CreditsPage } from '../PlaceholderPage.tsx'
