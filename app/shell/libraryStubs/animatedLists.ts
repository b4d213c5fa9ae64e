// Replaces `Animated.FlatList` and `Animated.SectionList`, which would add all lists to the code of the first screen.
export default undefined;
