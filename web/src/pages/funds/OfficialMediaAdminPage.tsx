export { PlaceholderPage as OfficialMediaAdminPage } from '../PlaceholderPage.tsx'
