// `Animated.FlatList` and `Animated.SectionList` would bring every kind of list into the first screen's code.
export default undefined;
