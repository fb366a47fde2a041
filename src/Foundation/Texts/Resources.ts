<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>Tavu.Foundation/Resources</name>

    <message><source>Yes</source><translation>Yes</translation></message>
    <message><source>No</source><translation>No</translation></message>

    <message><source>FileSizeInBytes</source><translation>%1 bytes</translation></message>

    <!-- Words behind the number of items: for one, for several, and for an unknown number -->
    <message><source>Photo_One</source><translation>Photo</translation></message>
    <message><source>Photo_Many</source><translation>Photos</translation></message>
    <message><source>Photo_Uncounted</source><translation>Photo(s)</translation></message>
    <message><source>Track_One</source><translation>Track</translation></message>
    <message><source>Track_Many</source><translation>Tracks</translation></message>
    <message><source>Track_Uncounted</source><translation>Track(s)</translation></message>
    <message><source>Clip_One</source><translation>Clip</translation></message>
    <message><source>Clip_Many</source><translation>Clips</translation></message>
    <message><source>Clip_Uncounted</source><translation>Clip(s)</translation></message>
    <message><source>Episode_One</source><translation>Episode</translation></message>
    <message><source>Episode_Many</source><translation>Episodes</translation></message>
    <message><source>Episode_Uncounted</source><translation>Episode(s)</translation></message>
    <message><source>Movie_One</source><translation>Movie</translation></message>
    <message><source>Movie_Many</source><translation>Movies</translation></message>
    <message><source>Movie_Uncounted</source><translation>Movie(s)</translation></message>

    <!-- The reason that the desktop gives for keeping the display on -->
    <message><source>KeepDisplayOnReason</source><translation>Playing or transferring media</translation></message>

    <!-- The answer to a voice command that has found something -->
    <message><source>ApplicationLaunchTextAndVoice</source><translation>Here you go</translation></message>

    <!-- When to use an unencrypted connection, if there is no secure one -->
    <message><source>AutoDowngradeToInsecureConnection_Never</source><translation>Never</translation></message>
    <message><source>AutoDowngradeToInsecureConnection_OnSameNetwork</source><translation>On the same network as the server</translation></message>
    <message><source>AutoDowngradeToInsecureConnection_Always</source><translation>Always</translation></message>

    <!-- The settings -->
    <message><source>PreferencesPageDataSource_GetHeader_Settings</source><translation>Settings</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleSizes_Huge</source><translation>Huge</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleSizes_Large</source><translation>Large</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleSizes_Normal</source><translation>Normal</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleSizes_Small</source><translation>Small</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleSizes_Tiny</source><translation>Tiny</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableAudioBoosts_None</source><translation>None</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableAudioBoosts_Small</source><translation>Small</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableAudioBoosts_Large</source><translation>Large</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableAudioBoosts_Huge</source><translation>Huge</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleBurnLevels_Automatic</source><translation>Automatic</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleBurnLevels_OnlyImageFormats</source><translation>Only image formats</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableSubtitleBurnLevels_Always</source><translation>Always</translation></message>
    <message><source>MediaPreferencesFlyoutDataSource_availableMusicTranscodeBitrates_Original</source><translation>Original</translation></message>

    <message><source>DeleteAllSyncContent_Dialog_Title</source><translation>Delete all synced content?</translation></message>
    <message><source>DeleteAllSyncContent_Dialog_Message</source><translation>All sync items and their files will be deleted from this device. Nothing is deleted from your servers.</translation></message>

    <!-- Commands that many pages have, and their tool tips -->
    <message><source>PageBase_AddNowPlayingButton_Now_Playing</source><translation>Now playing</translation></message>
    <message><source>PageBase_AddRemoteControlButton_Players</source><translation>Players</translation></message>
    <message><source>PageBase_AddRefreshButton_Refresh</source><translation>Refresh</translation></message>
    <message><source>PageBase_AddRefreshButton_Refresh__F5_</source><translation>Refresh (F5)</translation></message>
    <message><source>PageBase_AddServersButton_Servers</source><translation>Servers</translation></message>
    <message><source>PageBase_AddServersButton_Manage_Servers</source><translation>Manage servers</translation></message>
    <message><source>PageBase_AddStatusButton_Status</source><translation>Status</translation></message>
    <message><source>PageBase_AddStandardAppBar_Sync</source><translation>Sync</translation></message>
    <message><source>PageBase_SetSyncButtonState_Synced</source><translation>Synced</translation></message>

    <!-- The state of a controlled player, or why it does not play -->
    <message><source>RemoteControlStatus_Connecting</source><translation>Connecting…</translation></message>
    <message><source>RemoteControlStatus_Playing</source><translation>Playing on %1</translation></message>
    <message><source>RemoteControlStatus_Paused</source><translation>Paused on %1</translation></message>
    <message><source>RemoteControlStatus_Buffering</source><translation>Buffering on %1…</translation></message>
    <message><source>RemoteControlStatus_Stopped</source><translation>Stopped</translation></message>
    <message><source>RemoteControlStatus_Error</source><translation>Error: %1</translation></message>

    <!-- Pages that always have the same name -->
    <message><source>ChannelsPageDataSource_Title_Channels</source><translation>Channels</translation></message>
    <message><source>WatchLaterPageDataSource_PageTitle</source><translation>Watch Later</translation></message>
    <message><source>RecommendedPageDataSource_PageTitle</source><translation>Recommended</translation></message>
    <message><source>PhotoTagsPage_Breadcrumb_RelatedPhotos</source><translation>Related photos</translation></message>

    <!-- Shown in place of empty lists -->
    <message><source>PlaylistPopupDataSource_Information_NoVideoPlaylists</source><translation>No video playlists yet</translation></message>
    <message><source>PlaylistPopupDataSource_Information_NoMusicPlaylists</source><translation>No music playlists yet</translation></message>
    <message><source>ChannelsPageDataSource_Information_NoChannelsInstalled</source><translation>No channels are installed on this server</translation></message>
    <message><source>WatchLaterPageDataSource_Information_NoVideosAvailable</source><translation>Nothing to watch later yet</translation></message>
    <message><source>RecommendedPageDataSource_Information_NoVideosAvailable</source><translation>No recommendations yet</translation></message>
    <message><source>OnlinePage_Error_CannotReachMyTavu</source><translation>Couldn’t load this list</translation></message>

    <!-- The quick search. What is found in several libraries says in how many. -->
    <message><source>QuickSearch_Control_Title</source><translation>Search</translation></message>
    <message><source>QuickSearch_LocationLabel_Text</source><translation>%1 locations</translation></message>
    <message><source>QuickSearch_ViewMoreResultsButton_Title</source><translation>All results</translation></message>

    <!-- The forms in which the section of a library can be listed -->
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_All_Movies</source><translation>All movies</translation></message>
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_Recently_Released</source><translation>Recently released</translation></message>
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_Recently_Added</source><translation>Recently added</translation></message>
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_Recently_Viewed</source><translation>Recently viewed</translation></message>
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_On_Deck</source><translation>On deck</translation></message>
    <message><source>MovieSectionPageDataSource_ViewTypeTitle_By_Folder</source><translation>By folder</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_All_Shows</source><translation>All shows</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_Recently_Aired</source><translation>Recently aired</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_Recently_Added</source><translation>Recently added</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_Recently_Viewed_Episodes</source><translation>Recently viewed episodes</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_Recently_Viewed_Shows</source><translation>Recently viewed shows</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_On_Deck</source><translation>On deck</translation></message>
    <message><source>ShowSectionPageDataSource_ViewTypeTitle_By_Folder</source><translation>By folder</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_Artist</source><translation>Artists</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_Album</source><translation>Albums</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_Track</source><translation>Tracks</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_Recently_Added_Artists</source><translation>Recently added artists</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_Recently_Added_Albums</source><translation>Recently added albums</translation></message>
    <message><source>MusicSectionPageDataSource_ViewTypeTitle_By_Folder</source><translation>By folder</translation></message>
    <message><source>PhotoSectionPageDataSource_ViewTypeTitle_All_Photos</source><translation>All photos</translation></message>

    <!-- Words behind the number of items in a section -->
    <message><source>ViewTypeDataSource_ItemType_Folder_One</source><translation>folder</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Folder_Many</source><translation>folders</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Movie_One</source><translation>movie</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Movie_Many</source><translation>movies</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Show_One</source><translation>show</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Show_Many</source><translation>shows</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Episode_One</source><translation>episode</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Episode_Many</source><translation>episodes</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Artist_One</source><translation>artist</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Artist_Many</source><translation>artists</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Album_One</source><translation>album</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Album_Many</source><translation>albums</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Track_One</source><translation>track</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Track_Many</source><translation>tracks</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Photo_One</source><translation>photo or album</translation></message>
    <message><source>ViewTypeDataSource_ItemType_Photo_Many</source><translation>photos and albums</translation></message>

    <!-- Shown in an empty section: what can be added to it -->
    <message><source>MovieSectionPageDataSource_Empty</source><translation>Movies that you add to this library on your server appear here.</translation></message>
    <message><source>ShowSectionPageDataSource_Empty</source><translation>Shows that you add to this library on your server appear here.</translation></message>
    <message><source>MusicSectionPageDataSource_Empty</source><translation>Artists and albums that you add to this library on your server appear here.</translation></message>
    <message><source>PhotoSectionPageDataSource_Empty</source><translation>Photos that you add to this library on your server appear here.</translation></message>

    <!-- The choice of a user of the home, and the question for the PIN -->
    <message><source>SwitchHomeUserAccountPopupDataSource_GetHeaderTextFromUiState_Select_User</source><translation>Who’s watching?</translation></message>
    <message><source>SwitchHomeUserAccountPopupDataSource_GetHeaderTextFromUiState_Enter_PIN</source><translation>Enter your PIN</translation></message>
    <message><source>SwitchHomeUserAccountPopupDataSource_GetHeaderTextFromUiState_Wrong_PIN</source><translation>Incorrect PIN</translation></message>
    <message><source>SwitchHomeUserAccountPopupDataSource_GetHeaderTextFromUiState_Switching</source><translation>Switching user…</translation></message>
    <message><source>SwitchHomeUserAccountPopupDataSource_GetHeaderTextFromUiState_Signing_In</source><translation>Signing in…</translation></message>
    <message><source>SwitchHomeUserAccountPopupDataSource_OutcomeMessage_FailedToSwitchAccount</source><translation>Couldn’t switch to this user.</translation></message>

    <!-- Commands for a friend or an invitation -->
    <message><source>FriendItemDataSource_AcceptText_AcceptInvitation</source><translation>Accept the invitation from %1</translation></message>
    <message><source>FriendItemDataSource_RejectText_RejectInvitation</source><translation>Reject the invitation</translation></message>
    <message><source>FriendItemDataSource_DefriendText_Defriend</source><translation>Defriend %1</translation></message>
    <message><source>FriendItemDataSource_CancelText_CancelInvitationTo</source><translation>Cancel the invitation to %1</translation></message>

    <!-- Claiming a server that has no owner yet -->
    <message><source>ServerClaimingPopup_Title</source><translation>%1 has no owner yet</translation></message>
    <message><source>ServerClaimedMessage_Title</source><translation>The server is yours</translation></message>
    <message><source>ServerClaimedMessage_Content</source><translation>%1 now belongs to %2’s account. You can use it on all your devices.</translation></message>
    <message><source>ServerClaimingErrorDialog_Title</source><translation>Couldn’t claim the server</translation></message>
    <message><source>ServerClaimingErrorDialog_Content</source><translation>Try again now, or connect anyway and claim the server later.</translation></message>
    <message><source>ServerClaimingErrorDialog_Button_TryAgain</source><translation>Try again</translation></message>
    <message><source>ServerClaimingErrorDialog_Button_ConnectAnyway</source><translation>Connect anyway</translation></message>

    <!-- Servers to choose from, and how each is reached -->
    <message><source>ServerPickerControl_ProvideHeader_Locations</source><translation>Servers</translation></message>
    <message><source>TavuServerViewModel_Name_ThisDevice</source><translation>This device</translation></message>
    <message><source>TavuServerViewModel_Subtitle_ThisDevice</source><translation>Synced media</translation></message>
    <message><source>TavuServerViewModel_ConnectionStateDescription_NoConnection</source><translation>No connection</translation></message>
    <message><source>TavuServerViewModel_ConnectionStateDescription_Indirect</source><translation>Indirect connection</translation></message>
    <message><source>TavuServerViewModel_GetConnectionStateDescription_Direct_connection_unavailable</source><translation>Direct connection unavailable</translation></message>
    <message><source>ConnectionItemData_GetConnectionDescription_Secure</source><translation>secure</translation></message>
    <message><source>ConnectionItemData_GetConnectionDescription_Indirect</source><translation>indirect</translation></message>

    <!-- Why media cannot be downloaded -->
    <message><source>StartSyncOperationAsync_UnableToSyncDialog_Title</source><translation>Unable to sync</translation></message>
    <message><source>StartSyncOperationAsync_UnableToSyncDialog_Message_DisabledNotSignedIn</source><translation>Sign in to sync media to this device.</translation></message>
    <message><source>StartSyncOperationAsync_UnableToSyncDialog_Message_DisabledWrongUserAccount</source><translation>The synced media on this device belongs to %1. Only this user can sync it.</translation></message>
    <message><source>StartSyncOperationAsync_UnableToSyncDialog_Message_DisabledOnCellularNetwork</source><translation>You’re using mobile data. To sync anyway, turn on “Use mobile data” in the sync settings.</translation></message>
    <message><source>DeleteSyncItemAsync_UnableToDeleteItemDialog_Title</source><translation>Unable to delete sync item</translation></message>
    <message><source>DeleteSyncItemAsync_UnableToDeleteItemDialog_Message</source><translation>Check that this device is connected to the internet, and try again.</translation></message>
    <message><source>AddOrEditSyncItemAsync_UnableToSaveItemDialog_Title</source><translation>Unable to save sync item</translation></message>
    <message><source>AddOrEditSyncItemAsync_UnableToSaveItemDialog_Message</source><translation>Check that this device is connected to the internet, and try again.</translation></message>

    <!-- Why a server has to convert a video, or cannot just copy a stream of it -->
    <message><source>MediaDecisionEngine_TranscodeReason_VideoResolutionExceedsPreferredResolution</source><translation>The video’s resolution (%1) is higher than the preferred resolution (%2)</translation></message>
    <message><source>MediaDecisionEngine_TranscodeReason_UnknownVideoResolution</source><translation>The video’s resolution is unknown</translation></message>
    <message><source>MediaDecisionEngine_TranscodeReason_VideoBitrateExceedsPreferredBitrate</source><translation>The video’s bitrate (%1) is higher than the preferred bitrate (%2)</translation></message>
    <message><source>MediaDecisionEngine_TranscodeReason_DirectStreamingIsDisabled</source><translation>Direct Stream is disabled</translation></message>
    <message><source>MediaDecisionEngine_TranscodeReason_DirectStreamingIsDisabledInPreferences</source><translation>Direct Stream is disabled in video preferences</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_NoVideoStream</source><translation>There is no video stream</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_NonDefaultOrientation</source><translation>The video is rotated</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_IncompatibleH264StreamBitDepth</source><translation>H.264 video with a bit depth of %1 is not supported</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_VideoCodecCannotBeDirectStreamed</source><translation>The %1 video codec cannot be Direct Streamed</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_UnsupportedVideoProfile</source><translation>The %1 video codec with the profile ‘%2’ is not supported</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideo_TranscodeReason_UnsupportedChromaFormat</source><translation>The %1 video codec with the chroma format %2 is not supported</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideoAudio_TranscodeReason_NoAudioStream</source><translation>There is no audio stream</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideoAudio_TranscodeReason_AudioCodecCannotBeDirectStreamed</source><translation>The %1 audio codec cannot be Direct Streamed</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideoAudio_TranscodeReason_CodecWithIncompatibleProfile</source><translation>The %1 audio codec with the profile ‘%2’ cannot be Direct Streamed</translation></message>
    <message><source>MediaDecisionEngine_CanRemuxVideoAudio_TranscodeReason_SamplingRateAbove48kHz</source><translation>The %1 audio codec cannot be Direct Streamed at sampling rates above 48 kHz</translation></message>

    <!-- Camera upload: its pane on the status page, its settings, and a new library or album -->
    <message><source>CameraUploadStatusDataSource_UploadStatus_Idle</source><translation>All photos and videos are uploaded</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadStatus_NumberPending</source><translation>Waiting to upload: %1</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadStatus_Uploading</source><translation>%1 of %2 uploaded</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadStatus_AlmostDone</source><translation>Almost done</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadStatus_OneMinuteRemaining</source><translation>About a minute left</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadStatus_MinutesRemaining</source><translation>About %1 minutes left</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadError_ServerUnavailable</source><translation>Can’t reach the server for your photos.</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadError_UploadNotAllowed</source><translation>The server doesn’t allow you to upload photos.</translation></message>
    <message><source>CameraUploadStatusDataSource_UploadError_UnableToUpload</source><translation>Couldn’t upload a photo or video.</translation></message>
    <message><source>CameraUploadStatusDataSource_TaskDescription_Description</source><translation>New photos and videos in the “Camera” folder in Pictures are uploaded automatically%1</translation></message>
    <message><source>CameraUploadStatusDataSource_TaskDescription_WhenWifiOrWired</source><translation>over Wi-Fi or a wired network</translation></message>
    <message><source>CameraUploadPreferencesDataSource_NextCameraUploadText_BeginningOfPhotos</source><translation>All photos and videos</translation></message>
    <message><source>CameraUploadPreferencesDataSource_NextCameraUploadText_PhotosTakenSince</source><translation>Photos and videos since %1</translation></message>
    <message><source>CameraUploadPreferencesDataSource_Error_DifferentUserMessage</source><translation>This device uploads photos for %1. Only this user can change these settings.</translation></message>
    <message><source>CameraUploadPreferencesDataSource_Error_CameraUploadTitle</source><translation>Camera upload</translation></message>
    <message><source>CameraUploadPreferencesDataSource_Error_BackgroundTask</source><translation>Photos can’t be uploaded automatically on this device. You can still upload them from the status page.</translation></message>
    <message><source>CameraUploadPreferencesDataSource_Libraries_DefaultLibrarySectionName</source><translation>Camera Roll</translation></message>
    <message><source>CreateLibrary_ModalTitleCreateLibrary</source><translation>New library</translation></message>
    <message><source>CreateLibrary_ModalTitleCreateAlbum</source><translation>New album</translation></message>
    <message><source>CreateLibrary_TextBoxLibraryName</source><translation>Library name</translation></message>
    <message><source>CreateLibrary_TextBoxAlbumName</source><translation>Album name</translation></message>
    <message><source>CreateLibrary_ErrorEmptyTitle</source><translation>%1 is missing.</translation></message>
</context>
</TS>
