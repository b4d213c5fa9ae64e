import type { TranslationTable } from '../TRANSLATIONS.ts';

export const FR: TranslationTable = {
  Cancel: 'Annuler',
  Save: 'Enregistrer',
  Delete: 'Supprimer',
  Close: 'Fermer',
  Settings: 'Paramètres',
  'Search Messages': 'Rechercher des messages',
  'Type your message here': 'Écrivez votre message ici',
  Stop: 'Arrêter',
  Copy: 'Copier',
  Edit: 'Modifier',
};
