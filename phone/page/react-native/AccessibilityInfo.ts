/*
 * Extends react-native-web's object in place; announcements go to the page's own `announce`.
 */
import { AccessibilityInfo as Web } from 'react-native-web';
import { announce } from '../announce.ts';

export const AccessibilityInfo = Object.assign(Web, { announceForAccessibility: announce });
