import { getDrawerStatusFromState } from '@react-navigation/drawer';
import { type DrawerNavigationState, type ParamListBase, useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { BackHandler } from 'react-native';
import type { ScreenProps } from '../../components/navigation/routes.ts';

type Navigation = ScreenProps<'InferenceSettingsScreen'>['navigation'];
type DrawerState = DrawerNavigationState<ParamListBase>;

/** Returns the handler of the back arrow. From the first screen it leads to the use cases until a model is chosen. */
export function useWayBack(navigation: Navigation, hasModel: boolean): () => void {
  const chooseUseCase = useCallback(
    () => navigation.reset({ index: 0, routes: [{ name: 'SplashScreen' }] }),
    [navigation],
  );
  useFocusEffect(
    useCallback(() => {
      const listener = BackHandler.addEventListener('hardwareBackPress', () => {
        const isCovered = getDrawerStatusFromState(navigation.getParent()?.getState() as DrawerState) === 'open';
        if (hasModel || isCovered || navigation.canGoBack()) return false;
        chooseUseCase();
        return true;
      });
      return () => listener.remove();
    }, [navigation, hasModel, chooseUseCase]),
  );
  return () => {
    if (navigation.canGoBack()) navigation.goBack();
    else if (hasModel) navigation.replace('WelcomeScreen', {});
    else chooseUseCase();
  };
}
