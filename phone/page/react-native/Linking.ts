/*
 * Makes react-native-web's Linking open addresses through the phone's links port.
 */
import { Linking as Web } from 'react-native-web';
import { phone } from '../../ports/phone.ts';

export const Linking = Object.assign(Web, {
  openURL: (address: string) => phone.links.open(address),
});
