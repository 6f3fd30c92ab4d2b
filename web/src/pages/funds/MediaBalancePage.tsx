export { PlaceholderPage as MediaBalancePage } from '../PlaceholderPage.tsx'
