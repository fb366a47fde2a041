<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>Tavu.Net/Resources</name>

    <!-- What a listener may call a kind of media: "play the album Blue Harbour" -->
    <message><source>AlbumMediaType</source><translation>album</translation></message>
    <message><source>ArtistMediaType</source><translation>artist</translation></message>
    <message><source>EpisodeMediaType</source><translation>episode</translation></message>
    <message><source>FilmMediaType</source><translation>film</translation></message>
    <message><source>MovieMediaType</source><translation>movie</translation></message>
    <message><source>ShowMediaType</source><translation>show</translation></message>
    <message><source>SongMediaType</source><translation>song</translation></message>
    <message><source>TrackMediaType</source><translation>track</translation></message>
    <message><source>TvShowMediaType</source><translation>TV show</translation></message>

    <!-- What Tavu answers to a spoken command: shown (…Text) and said (…Voice), and said again after an answer that made
         no sense (…Reprompt). %1 is the kind of thing, "film", and %2 its title, or %1 the only value there is. -->
    <message><source>TitleDisambiguationText</source><translation>Which one do you mean?</translation></message>
    <message><source>TitleDisambiguationTextReprompt</source><translation>Please choose one of these</translation></message>
    <message><source>TitleDisambiguationVoice</source><translation>Which one do you mean?</translation></message>
    <message><source>TitleDisambiguationVoiceReprompt</source><translation>Please choose one of those on the screen.</translation></message>
    <message><source>ContinueWatchingText</source><translation>You’ve watched part of this. Continue where you stopped?</translation></message>
    <message><source>ContinueWatchingTextReprompt</source><translation>Yes to continue where you stopped, no to start over.</translation></message>
    <message><source>ContinueWatchingVoice</source><translation>Do you want to continue where you stopped?</translation></message>
    <message><source>ContinueWatchingVoiceReprompt</source><translation>Yes to continue where you stopped, no to start over.</translation></message>
    <message><source>NoResultsFoundText</source><translation>There is no %1 called %2</translation></message>
    <message><source>NoResultsFoundVoice</source><translation>I couldn’t find the %1 %2.</translation></message>
    <message><source>TooManyResultsFoundText</source><translation>Too many titles match. Please be more specific.</translation></message>
    <message><source>TooManyResultsFoundVoice</source><translation>Too many titles match %1. Please be more specific.</translation></message>
    <message><source>NoPrimaryServerText</source><translation>Can’t reach your media server. Open Tavu and check that you’re signed in.</translation></message>
    <message><source>NoPrimaryServerVoice</source><translation>I can’t reach your media server.</translation></message>
    <message><source>AccountLockedText</source><translation>Open Tavu and sign in first.</translation></message>
    <message><source>AccountLockedVoice</source><translation>Please sign in to Tavu first.</translation></message>
    <message><source>OutOfDateServerText</source><translation>Your media server needs to be version %1 or newer for this</translation></message>
    <message><source>OutOfDateServerVoice</source><translation>Your media server is too old for this.</translation></message>
    <message><source>ParsingErrorText</source><translation>What would you like to play?</translation></message>
    <message><source>ParsingErrorVoice</source><translation>I didn’t understand what you want to play.</translation></message>

    <!-- What an extra video shows of the film or artist that it belongs to -->
    <message><source>MetadataRelation_BehindTheScenes</source><translation>Behind the scenes</translation></message>
    <message><source>MetadataRelation_Concert</source><translation>Concert</translation></message>
    <message><source>MetadataRelation_DeletedScene</source><translation>Deleted scene</translation></message>
    <message><source>MetadataRelation_Featurette</source><translation>Featurette</translation></message>
    <message><source>MetadataRelation_Interview</source><translation>Interview</translation></message>
    <message><source>MetadataRelation_LiveMusicVideo</source><translation>Live music video</translation></message>
    <message><source>MetadataRelation_LyricMusicVideo</source><translation>Lyric video</translation></message>
    <message><source>MetadataRelation_MusicVideo</source><translation>Music video</translation></message>
    <message><source>MetadataRelation_Other</source><translation>Other</translation></message>
    <message><source>MetadataRelation_SceneOrSample</source><translation>Scene</translation></message>
    <message><source>MetadataRelation_Short</source><translation>Short</translation></message>
    <message><source>MetadataRelation_Trailer</source><translation>Trailer</translation></message>

    <!-- Why nobody can sign in, or an account cannot be made -->
    <message><source>CannotReachMyTavu_Exception_Message</source><translation>Can’t reach your Tavu account. Check that this device is online.</translation></message>
    <message><source>EmailRequired</source><translation>Enter an email address</translation></message>
    <message><source>MyTavuServiceUnavailable</source><translation>The TavuPortal service is temporarily unavailable</translation></message>
    <message><source>PasswordRequired</source><translation>Enter a password</translation></message>
    <message><source>UsernameRequired</source><translation>Enter a username</translation></message>
    <message><source>UserNotSignedIn</source><translation>Not signed into a Tavu account</translation></message>

    <!-- Why something cannot be done with an item -->
    <message><source>ItemIsGone</source><translation>%1 is no longer available</translation></message>
    <message><source>ItemCannotBeAddedToQueue</source><translation>This item can’t be added to Watch Later</translation></message>
    <message><source>ItemCannotBeDeleted</source><translation>This item can’t be deleted</translation></message>
    <message><source>ItemCannotBeMarkedUnwatched</source><translation>This item can’t be marked as unwatched</translation></message>
    <message><source>ItemCannotBeMarkedWatched</source><translation>This item can’t be marked as watched</translation></message>
    <message><source>ItemCannotBeRated</source><translation>This item can’t be rated</translation></message>
    <message><source>ItemCannotBeRecommended</source><translation>This item can’t be recommended</translation></message>
    <message><source>TooManyItemsForPlayQueue</source><translation>There are too many items for one Play Queue</translation></message>

    <!-- What a server says makes no sense -->
    <message><source>AddressIsMissing</source><translation>The server didn’t say where to find this</translation></message>
    <message><source>UnreadableAnswer</source><translation>The server’s response couldn’t be read</translation></message>
    <message><source>DetailedMetadataMustContainOneItem</source><translation>The server sent no details about this item (%1)</translation></message>
    <message><source>DetailedMetadataMustOnlyContainOneItem</source><translation>The server sent the wrong details for this item (%1)</translation></message>

    <!-- Why something is not on the list of what to watch later -->
    <message><source>SorryVideoNotFound</source><translation>Sorry, no video was found at this link</translation></message>

    <!-- Why another player cannot be commanded, or this one does not obey -->
    <message><source>CommandNotSupportedInThisState</source><translation>The player can’t do that right now</translation></message>
    <message><source>MusicPlaybackFailed</source><translation>The music can’t be played</translation></message>
    <message><source>StreamNotFound</source><translation>This audio or subtitle track isn’t available</translation></message>
    <message><source>TavuMediaServerFailure</source><translation>The media server reported an error</translation></message>
    <message><source>UnableToSendRemoteCommand</source><translation>Can’t reach the player</translation></message>
    <message><source>VideoPlaybackFailed</source><translation>The video can’t be played</translation></message>
</context>
</TS>
