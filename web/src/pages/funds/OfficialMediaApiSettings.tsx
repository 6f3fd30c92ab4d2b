export { PlaceholderPage as OfficialMediaApiSettings } from '../PlaceholderPage.tsx'
