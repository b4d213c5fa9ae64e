// Replaces `react-native` in the browser: react-native-web, with missing parts implemented by the phone's ports.
export * from 'react-native-web';
export { AccessibilityInfo } from './react-native/AccessibilityInfo.ts';
export { Alert } from './react-native/Alert.ts';
export { AppRegistry } from './react-native/AppRegistry.ts';
export { AppState } from './react-native/AppState.ts';
export { BackHandler } from './react-native/BackHandler.ts';
export { Linking } from './react-native/Linking.ts';
export { Modal } from './react-native/Modal.tsx';
export { PermissionsAndroid } from './react-native/PermissionsAndroid.ts';
export { PixelRatio } from './react-native/PixelRatio.ts';
export { Pressable } from './react-native/Pressable.tsx';
export { requireNativeComponent } from './react-native/requireNativeComponent.ts';
export { TextInput } from './react-native/TextInput.tsx';
export { ToastAndroid } from './react-native/ToastAndroid.ts';
